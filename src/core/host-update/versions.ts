interface Version {
  numbers: [number, number, number];
  preRelease: string;
}

/** Null when the text is no version. Build data and a fourth number are not looked at. */
function parseVersion(text: string): Version | null {
  const [plain = ''] = text.trim().replace(/^v/i, '').split('+', 1);
  const [core = ''] = plain.split('-', 1);
  const parts = core.split('.');
  const [major = '0', minor = '0', patch = '0'] = parts;
  if (parts.length > 4 || ![major, minor, patch].every((part) => /^\d+$/.test(part))) return null;
  return { numbers: [Number(major), Number(minor), Number(patch)], preRelease: plain.slice(core.length + 1) };
}

/** -1, 0 or 1 as the first is lower, equal or higher; what is no version is lowest. */
export function compareVersions(first: string, second: string): -1 | 0 | 1 {
  const a = parseVersion(first);
  const b = parseVersion(second);
  if (!a || !b) return order(a ? 1 : 0, b ? 1 : 0);
  for (const place of [0, 1, 2] as const) {
    const placed = order(a.numbers[place], b.numbers[place]);
    if (placed !== 0) return placed;
  }
  // A release is higher than every pre-release of it.
  if (!a.preRelease || !b.preRelease) return order(a.preRelease ? 0 : 1, b.preRelease ? 0 : 1);
  return order(a.preRelease, b.preRelease);
}

function order<T extends number | string>(a: T, b: T): -1 | 0 | 1 {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

export function higherVersion(first: string, second: string): string {
  if (!first || !second) return first || second;
  return compareVersions(first, second) >= 0 ? first : second;
}

/** In this order: "darwin" contains "win". */
const OS_NAMES: readonly [RegExp, string][] = [
  [/darwin/, 'macos'],
  [/win/, 'windows'],
  [/mac/, 'macos'],
  [/linux|ubuntu|gnu/, 'linux'],
];

/** The name under which a policy lists the operating system; an unknown one stays as reported. */
export function osName(reported: string): string {
  const name = reported.toLowerCase();
  return OS_NAMES.find(([pattern]) => pattern.test(name))?.[1] ?? name;
}
