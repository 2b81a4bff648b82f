import { install } from '../core/account/view/sync-page';

void install(window);
