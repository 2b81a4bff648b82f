import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts'],
          setupFiles: ['tests/fakes/locks.ts'],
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
          maxWorkers: 3,
          // After the unit tests: Vitest asks for this where the number of workers differs.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
