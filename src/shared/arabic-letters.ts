const FORMS: readonly [RegExp, string][] = [
  // Vowel signs and the stroke that only stretches a word.
  [/[\u064B-\u0652\u0670\u0640]/g, ''],
  [/[أإآٱ]/g, 'ا'],
  [/[ىئ]/g, 'ي'],
  [/ؤ/g, 'و'],
  [/ة/g, 'ه'],
];

/** One spelling for letters that are typed in several ways: "أجهزة" and "اجهزه" become the same. */
export function foldLetters(text: string): string {
  return FORMS.reduce((folded, [form, letter]) => folded.replace(form, letter), text.toLowerCase());
}
