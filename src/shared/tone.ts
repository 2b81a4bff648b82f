/** Nothing set up yet, information, waiting, stopped or refused, done or working. */
export type Tone = 'muted' | 'ready' | 'wait' | 'bad' | 'ok';
