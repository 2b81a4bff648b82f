/*
 * Holds the texts and download links of the welcome page for each operating system and hands out
 * one set at a time. osLabels picks the entry from the table and adds the one note that is the
 * same everywhere. The PIN texts go on to the list of what stays on the device, which chooses
 * between them by window width and by whether a PIN is saved.
 */
import type { HostOs } from '../shared/host-os';
import { LINKS } from './welcome-links';

/** What the welcome page says and offers on one operating system. */
export interface OsLabels {
  chapter2: string;
  step2Title: string;
  /**
   * Names the application without the call to download it that step2Title has.
   */
  step2mTitle: string;
  doneChip2: string;
  /**
   * Describes downloadUrl, so the two must change together. Windows and Android offer their store
   * first and the direct file second, Linux the .deb first and the store second.
   */
  downloadBtn: string;
  downloadUrl: string;
  altDownloadBtn: string;
  altDownloadUrl: string;
  /** While the signing application has not answered yet. */
  checking: string;
  /** Where the PIN is kept: on wide windows, on phones, and once one is saved. */
  pinD: string;
  pinM: string;
  /**
   * Used for both widths once a PIN is saved, so it has no phone variant.
   */
  pinSaved: string;
  otherOsNote: string;
}

/**
 * Kept out of the table because its text doesn't depend on the system.
 */
const otherOsNote = 'متاح لماك وويندوز 10 / 11 وأوبونتو Linux وأندرويد';

/** Nothing is signed on a phone, so none is ever kept there. */
const PIN_ON_COMPUTER = 'بيتكتب على الكمبيوتر اللي فيه الفلاشة ويفضل عليه، ومبيوصلش للموبايل ولا لسيرفرنا.';

/**
 * The Record type makes a new HostOs fail to compile until it has an entry here; Omit lets the
 * entries leave out the shared note.
 */
const LABELS: Record<HostOs, Omit<OsLabels, 'otherOsNote'>> = {
  android: {
    chapter2: 'تطبيق الأندرويد',
    step2Title: 'حمّل تطبيق كورفالين على الأندرويد',
    step2mTitle: 'تطبيق كورفالين على الأندرويد',
    doneChip2: 'تطبيق الأندرويد متصل',
    downloadBtn: 'حمّل من Google Play',
    downloadUrl: LINKS.downloadGooglePlay,
    altDownloadBtn: 'تنزيل ملف APK المباشر (.apk)',
    altDownloadUrl: LINKS.downloadAndroidApk,
    checking: 'بنفحص تطبيق الأندرويد…',
    pinD: PIN_ON_COMPUTER,
    pinM: PIN_ON_COMPUTER,
    pinSaved: PIN_ON_COMPUTER,
  },
  windows: {
    chapter2: 'تطبيق الويندوز',
    step2Title: 'حمّل تطبيق التوقيع على الويندوز',
    step2mTitle: 'تطبيق التوقيع على الويندوز',
    doneChip2: 'تطبيق الويندوز متصل',
    downloadBtn: 'حمّل من Microsoft Store',
    downloadUrl: LINKS.downloadWinStore,
    altDownloadBtn: 'مثبّت ويندوز المباشر (.msi)',
    altDownloadUrl: LINKS.downloadWinMsi,
    checking: 'بنفحص تطبيق الويندوز…',
    pinD: 'بيتحفظ في Windows Credential Manager على جهازك، ومبيوصلش لسيرفرنا.',
    pinM: 'بيتحفظ في Windows Credential Manager على جهازك بعد أول توقيع صح، ومبيوصلش لسيرفرنا.',
    pinSaved: 'محفوظ في Windows Credential Manager على جهازك دلوقتي، ومبيوصلش لسيرفرنا.',
  },
  linux: {
    chapter2: 'تطبيق أوبونتو / لينكس',
    step2Title: 'حمّل تطبيق التوقيع لأوبونتو (Linux)',
    step2mTitle: 'تطبيق التوقيع على أوبونتو',
    doneChip2: 'تطبيق لينكس متصل',
    downloadBtn: 'حمّل تطبيق أوبونتو (.deb)',
    downloadUrl: LINKS.downloadUbuntuDeb,
    altDownloadBtn: 'متجر Ubuntu Snap Store',
    altDownloadUrl: LINKS.downloadUbuntuSnap,
    checking: 'بنفحص تطبيق لينكس…',
    pinD: 'بيتحفظ مشفّراً بـ AES-256-GCM على جهازك، ومبيوصلش لسيرفرنا.',
    pinM: 'بيتحفظ مشفّراً بـ AES-256-GCM على جهازك بعد أول توقيع صح، ومبيوصلش لسيرفرنا.',
    pinSaved: 'محفوظ في الخزنة المشفّرة على جهازك دلوقتي، ومبيوصلش لسيرفرنا.',
  },
  macos: {
    chapter2: 'تطبيق الماك',
    step2Title: 'حمّل تطبيق التوقيع على الماك',
    step2mTitle: 'تطبيق التوقيع على الماك',
    doneChip2: 'تطبيق الماك متصل',
    downloadBtn: 'حمّل تطبيق الماك (.dmg)',
    downloadUrl: LINKS.downloadMacDmg,
    altDownloadBtn: 'صفحة التحميلات الرسمية (Mac / كل الأنظمة)',
    altDownloadUrl: LINKS.downloadMacAppStore,
    checking: 'بنفحص تطبيق الماك…',
    pinD: 'بيتحفظ في Keychain على الماك، ومبيوصلش لسيرفرنا.',
    pinM: 'بيتحفظ في Keychain على الماك بعد أول توقيع صح، ومبيوصلش لسيرفرنا.',
    pinSaved: 'محفوظ في Keychain على الماك دلوقتي، ومبيوصلش لسيرفرنا.',
  },
};

/** The value true stands for Windows; a system without labels gets those of the Mac. */
export function osLabels(os: HostOs | true): OsLabels {
  // The fallback is for a value outside HostOs at run time, since the types promise a match. The
  // spread makes a new object, so a caller that changes its labels leaves the table as it was.
  return { ...(LABELS[os === true ? 'windows' : os] ?? LABELS.macos), otherOsNote };
}
