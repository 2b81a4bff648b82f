import { RUN_TEXT } from '../../submissions/run-text';

/** Why nothing is approved without the owner, as the queue view says it. */
export const SIGNER_TEXT = {
  HOST_NOT_INSTALLED: 'تطبيق التوقيع مش متوصل، مفيش اعتماد لحد ما يشتغل.',
  HOST_ERROR: 'تطبيق التوقيع مش بيرد، مفيش اعتماد لحد ما يشتغل.',
  TOKEN_MISSING: 'الفلاشة مش متوصلة. ركّبها وهنعتمد الفواتير الجديدة لوحدنا.',
  PIN_NOT_SAVED: 'مستنيين الرقم السري يتحفظ بعد أول توقيع ناجح قبل أي اعتماد تلقائي.',
  TOKEN_LOCKED: RUN_TEXT.TOKEN_LOCKED,
  TOKEN_PIN_TRIES_UNKNOWN: 'عدد محاولات الرقم السري للفلاشة مش معروف، مفيش اعتماد تلقائي.',
  TOKEN_PIN_LOW: 'محاولات الرقم السري قليلة، مفيش اعتماد تلقائي.',
  SIGNATURE_BROKEN: 'وقفنا الاعتماد التلقائي: التوقيع اترفض من البوابة ولسه متصلحش.',
  WORK_ON_OFFER: RUN_TEXT.WORK_ON_OFFER,
  WORK_UNREAD: RUN_TEXT.WORK_UNREAD,
  HALTED: 'التوقيع واقف، مفيش اعتماد تلقائي.',
} as const;

export type WaitCode = keyof typeof SIGNER_TEXT;
