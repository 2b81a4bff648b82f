/*
 * Reads JSON messages from standard input, each behind its length in four bytes, and writes
 * answers framed the same way. Each request is noted in the folder given as argument before it is
 * answered from the state kept there.
 */
import { appendFileSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { answerFor, type Request } from './requests';
import { readState } from './state';
import { updateAnswers } from './update';

/** The signing application's program. The browser starts it for each port and talks over its standard streams. */
const folder = process.argv[2]!;

function write(message: unknown): void {
  const body = Buffer.from(JSON.stringify(message));
  const size = Buffer.alloc(4);
  size.writeUInt32LE(body.length);
  process.stdout.write(Buffer.concat([size, body]));
}

async function serve(request: Request): Promise<void> {
  // The PIN stays out of the notes; only its length is kept.
  const { pin, ...rest } = request;
  const noted = { ...rest, ...(pin === undefined ? {} : { pinLength: pin.length }), at: Date.now() };
  appendFileSync(join(folder, 'requests.jsonl'), `${JSON.stringify(noted)}\n`);
  if (request.cmd === 'update') {
    for await (const answer of updateAnswers(folder, request)) write(answer);
    return;
  }
  // Read for each request, so a changed state counts without a restart.
  const { delayMs, diesAfterReading } = readState(folder);
  await sleep(delayMs);
  if (diesAfterReading && request.digests) process.exit(1);
  write(answerFor(folder, request, certificate));
}

const certificate = JSON.parse(readFileSync(join(folder, 'certificate.json'), 'utf8'));
let received = Buffer.alloc(0);
process.stdin.on('data', (chunk: Buffer) => {
  received = Buffer.concat([received, chunk]);
  // A chunk may end inside a message or hold several, so whole ones are taken off and the rest
  // waits.
  while (received.length >= 4 && received.length >= 4 + received.readUInt32LE()) {
    const end = 4 + received.readUInt32LE();
    // Not awaited: a delayed answer doesn't hold up later requests, and answers may overtake each
    // other.
    void serve(JSON.parse(received.subarray(4, end).toString()));
    received = received.subarray(end);
  }
});
process.stdin.on('end', () => process.exit());
