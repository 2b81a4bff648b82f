import '../shared/view/styles.css';
import '../onboarding/view/welcome.css';
