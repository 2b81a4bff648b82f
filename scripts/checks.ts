import { spawn } from 'node:child_process';

/** Runs one of the project's tools; resolves its exit code and prints what it says only when it fails. */
export function tool(name: string, args: readonly string[], quiet = true): Promise<number> {
  return new Promise((resolve) => {
    const child = spawn('npx', ['--no-install', name, ...args], {
      stdio: quiet ? ['ignore', 'pipe', 'pipe'] : 'inherit',
      shell: process.platform === 'win32',
    });
    const said: Buffer[] = [];
    child.stdout?.on('data', (chunk: Buffer) => said.push(chunk));
    child.stderr?.on('data', (chunk: Buffer) => said.push(chunk));
    child.on('close', (code) => {
      if (code !== 0 && quiet) process.stdout.write(Buffer.concat(said));
      resolve(code ?? 1);
    });
  });
}

/** Types (pages, worker, tests) and lint; resolves the names of those that failed. */
export async function failedChecks(): Promise<string[]> {
  const checks: Record<string, Promise<number>> = {
    'types of the pages': tool('tsc', ['-p', 'tsconfig.json']),
    'types of the worker': tool('tsc', ['-p', 'tsconfig.worker.json']),
    'types of the tests': tool('tsc', ['-p', 'tsconfig.tests.json']),
    lint: tool('biome', ['check', '--error-on-warnings', '.']),
  };
  const codes = await Promise.all(Object.values(checks));
  return Object.keys(checks).filter((_, index) => codes[index] !== 0);
}
