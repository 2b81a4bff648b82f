/*
 * Pairs each system with two ways to get the application and the Arabic labels of both. The
 * addresses come from `STORE_LINKS`, so a moved download is changed there and not here. The
 * `Record` over `HostOs` makes the compiler demand an entry for each system.
 */
import type { HostOs } from '../../shared/host-os';
import { STORE_LINKS } from '../../shared/settings';

interface Download {
  /**
   * Each label names the store or file type behind its own address, so the two change together.
   */
  label: string;
  url: string;
  altLabel: string;
  altUrl: string;
  /** The system's name. */
  name: string;
}

/** Where the application that holds the token's driver is to be had for each system. */
export const OS_DOWNLOADS: Record<HostOs, Download> = {
  linux: {
    label: 'حمّل تطبيق أوبونتو ولينكس (.deb)',
    url: STORE_LINKS.ubuntuDeb,
    altLabel: 'متجر Ubuntu Snap Store',
    altUrl: STORE_LINKS.ubuntuSnap,
    name: 'أوبونتو / لينكس',
  },
  windows: {
    label: 'حمّل من Microsoft Store',
    url: STORE_LINKS.microsoftStore,
    altLabel: 'مثبّت ويندوز المباشر (.msi)',
    altUrl: STORE_LINKS.winMsi,
    name: 'ويندوز',
  },
  macos: {
    label: 'حمّل تطبيق الماك (.dmg)',
    url: STORE_LINKS.macDmg,
    altLabel: 'Mac App Store / كل النسخ',
    altUrl: STORE_LINKS.macAppStore,
    name: 'الماك',
  },
  android: {
    label: 'حمّل من Google Play',
    url: STORE_LINKS.googlePlay,
    altLabel: 'تنزيل ملف APK المباشر (.apk)',
    altUrl: STORE_LINKS.androidApk,
    name: 'الأندرويد',
  },
};
