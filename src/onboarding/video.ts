interface VideoConfig {
  src: string;
  /** The picture that stands for the film until it plays. */
  poster: string;
  captions: string;
  captionsLang: string;
  captionsLabel: string;
}

/** The film that walks through the set-up; without a source the page says that it is to come. */
export const VIDEO: VideoConfig = {
  src: 'video/quorvalen-80s.mp4',
  poster: 'video/quorvalen-80s.jpg',
  captions: 'video/quorvalen-80s.ar.vtt',
  captionsLang: 'ar',
  captionsLabel: 'العربية',
};

export function setVideoConfig(changes: unknown): void {
  if (typeof changes === 'object') Object.assign(VIDEO, changes);
}

/** One chapter for each step of the set-up. */
export const CHAPTERS = [
  { n: 1, title: 'ثبّت الإضافة', secs: 18 },
  { n: 2, title: 'تطبيق التوقيع', secs: 22 },
  { n: 3, title: 'الفلاشة والشهادة', secs: 20 },
  { n: 4, title: 'الحساب والبوابة', secs: 20 },
] as const;

export const VIDEO_SECS = CHAPTERS.reduce((sum, { secs }) => sum + secs, 0);

/** The second at which a chapter starts. */
export function chapterStart(n: number): number {
  return CHAPTERS.filter((chapter) => chapter.n < n).reduce((sum, { secs }) => sum + secs, 0);
}

/** The chapter that plays at this second. */
export function chapterAt(second: number): number {
  return CHAPTERS.findLast(({ n }) => chapterStart(n) <= second)?.n ?? 1;
}
