import { render } from 'lit-html';
import { emptyState } from '../../shared/view/empty-state';
import type { IconName } from '../../shared/view/icon';

/** Views whose area is still to come. An area that installs its own view takes its line out. */
const LATER: Record<string, [icon: IconName, title: string, text: string]> = {
  'remote-view': [
    'share',
    'مشاركة الفلاشة عن بُعد جاية قريب',
    'هتقدر توقّع من هنا بفلاشة متركّبة في جهاز تاني، من غير ما تنقلها.',
  ],
};

export function install(page: Document): void {
  for (const [id, [icon, title, text]] of Object.entries(LATER)) {
    const region = page.getElementById(id);
    if (region) render(emptyState({ icon, title, text }), region);
  }
}
