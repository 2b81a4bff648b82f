import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';
import { chromium, type Page } from 'playwright-core';
import { VIDEO, VIDEO_SECS } from '../src/onboarding/video';
import { findChromium } from './chromium';

/**
 * Draws the welcome page's film from its storyboard into `video/`, with the picture that stands for it
 * until it plays. Needs ffmpeg. With a second as argument it only draws that moment, to look at.
 */
const SOURCE = 'src/onboarding/view/storyboard';
const FOLDER = '.artifacts/film';
const SIZE = { width: 1280, height: 720 };
const FRAMES_A_SECOND = 25;
const POSTER_SECOND = 2;

await build({
  entryPoints: [join(SOURCE, 'storyboard.ts')],
  outdir: FOLDER,
  bundle: true,
  charset: 'utf8',
  loader: { '.woff2': 'file' },
  logLevel: 'warning',
});
cpSync(join(SOURCE, 'storyboard.html'), join(FOLDER, 'index.html'));
mkdirSync('video', { recursive: true });

const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: false });
const page = await browser.newPage({ viewport: SIZE });
await page.goto(pathToFileURL(resolve(FOLDER, 'index.html')).href);
await page.evaluate(() => document.fonts.ready.then(() => undefined));

const wanted = process.argv.slice(2).map(Number);
for (const second of wanted) writeFileSync(join(FOLDER, `${second}.jpg`), await moment(page, second));
if (wanted.length === 0) {
  writeFileSync(VIDEO.poster, await moment(page, POSTER_SECOND));
  await encode(page);
}
await browser.close();

async function moment(storyboard: Page, second: number): Promise<Buffer> {
  await storyboard.evaluate(`showSecond(${second})`);
  return storyboard.screenshot({ type: 'jpeg', quality: 95 });
}

async function encode(storyboard: Page): Promise<void> {
  const input = ['-f', 'image2pipe', '-framerate', String(FRAMES_A_SECOND), '-i', '-'];
  const output = [
    '-c:v',
    'libx264',
    '-preset',
    'slow',
    '-crf',
    '24',
    '-pix_fmt',
    'yuv420p',
    '-movflags',
    '+faststart',
  ];
  const draft = join(FOLDER, 'film.mp4');
  const ffmpeg = spawn('ffmpeg', ['-y', '-loglevel', 'error', ...input, ...output, draft], {
    stdio: ['pipe', 'inherit', 'inherit'],
  });
  for (let frame = 0; frame < VIDEO_SECS * FRAMES_A_SECOND; frame++) {
    if (!ffmpeg.stdin.write(await moment(storyboard, frame / FRAMES_A_SECOND)))
      await once(ffmpeg.stdin, 'drain');
  }
  ffmpeg.stdin.end();
  const [code] = await once(ffmpeg, 'close');
  if (code !== 0) throw new Error('ffmpeg could not write the film.');
  cpSync(draft, VIDEO.src);
}
