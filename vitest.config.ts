import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';

/** Of the browser tests. One that begins last keeps everybody waiting while the other workers have nothing to do. */
const LONGEST = [
  'local-queue',
  'backup',
  'changed-sources',
  'vat-draft',
  'run',
  'two-devices',
  'logins',
  'core-taxation-hub',
  'android',
  'company-key',
  'another-account',
];

/** Vitest starts the largest files first, while it doesn't know yet how long each takes. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isLong = ({ moduleId }: TestSpecification) =>
      LONGEST.some((name) => moduleId.endsWith(`tests/browser/${name}.test.ts`));
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

export default defineConfig({
  test: {
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'tests/lives/*.test.ts'],
          setupFiles: ['tests/fakes/locks.ts', 'tests/fakes/crypto.ts'],
        },
      },
      {
        test: {
          name: 'browser',
          // All that needs more programs than Node.js.
          include: ['tests/browser/**/*.test.ts', 'tests/{world,independent}/**/*.test.ts'],
          globalSetup: 'tests/browser/build-extension.ts',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
          // More of them get through no sooner: each browser has several busy processes.
          maxWorkers: 4,
          // After the unit tests: Vitest asks for this where the number of workers differs.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
