import { backupEngine } from '../backup/engine';
import { backupEvents } from '../backup/events';
import { failureCode } from '../backup/failure-code';
import type { PageSide } from '../backup/thread/page-side';
import { platformThroughPage } from '../backup/thread/platform-through-page';
import { tellAllPages } from '../backup/thread/tell-all-pages';
import { joinCalls } from '../shared/calls';
import { usePlatform } from '../shared/platform';

// The main page's thread for the backup. The browser gives it no extension interface of its own.
const page = joinCalls<PageSide>(self, backupEngine, failureCode);
usePlatform(platformThroughPage(page));
Object.assign(backupEvents, tellAllPages(page));
