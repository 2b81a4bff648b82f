/*
 * Photographs the storyboard page moment by moment and pipes the pictures into ffmpeg. The page is
 * bundled and opened once; `moment` sets it to a given second and returns a JPEG, which becomes
 * the poster, a frame of the film or, with arguments, a file in the work folder.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { VIDEO, VIDEO_SECS } from '../src/onboarding/video';
import { bundlePage } from './bundle-page';
import { ensurePrograms, findChromium } from './chromium';

/**
 * Draws the welcome page's film from its storyboard into `video/`, with the picture that stands for it
 * until it plays. Needs ffmpeg. With a second as argument it only draws that moment, to look at.
 */
const SOURCE = 'src/onboarding/view/storyboard';
const FOLDER = '.artifacts/film';
const SIZE = { width: 1280, height: 720 };
const FRAMES_A_SECOND = 25;
const POSTER_SECOND = 2;
const FROM_PICTURES = `-y -loglevel error -f image2pipe -framerate ${FRAMES_A_SECOND} -i -`;
const TO_FILM = '-c:v libx264 -preset slow -crf 24 -pix_fmt yuv420p -movflags +faststart';

ensurePrograms();
const address = await bundlePage(SOURCE, 'storyboard', FOLDER);

const browser = await chromium.launch({ executablePath: findChromium(), chromiumSandbox: false });
const page = await browser.newPage({ viewport: SIZE });
await page.goto(address);
// Pictures taken before the fonts are ready could show fallback ones. The font set itself is of no
// use here, so nothing is returned.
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
  const draft = join(FOLDER, 'film.mp4');
  const ffmpeg = spawn('ffmpeg', [...FROM_PICTURES.split(' '), ...TO_FILM.split(' '), draft], {
    stdio: ['pipe', 'inherit', 'inherit'],
  });
  for (let frame = 0; frame < VIDEO_SECS * FRAMES_A_SECOND; frame++) {
    // `write` answers false when ffmpeg falls behind; waiting for `drain` keeps the pictures from
    // piling up in memory. Frame 50 shows second 2.
    if (!ffmpeg.stdin.write(await moment(storyboard, frame / FRAMES_A_SECOND)))
      await once(ffmpeg.stdin, 'drain');
  }
  ffmpeg.stdin.end();
  const [code] = await once(ffmpeg, 'close');
  if (code !== 0) throw new Error('ffmpeg could not write the film.');
  // Reached only with exit code 0, so a failed encoding leaves the earlier film in place.
  cpSync(draft, VIDEO.src);
}
