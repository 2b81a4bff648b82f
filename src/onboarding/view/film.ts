/*
 * Shows the film of the page as a poster until it is wanted and as a video element from then on,
 * with a list of chapters that jump into it. A press on a poster or a chapter goes through play,
 * which swaps the poster, reports the chapter and starts the video. While it runs, follow reports
 * each chapter it reaches. The chapter itself lives with the caller; only the set of opened
 * figures is kept here.
 */
import { icon } from '../../shared/view/icon';
import { html, nothing, type TemplateResult } from '../../shared/view/render';
import type { OsLabels } from '../os-labels';
import { clock } from '../time-texts';
import { CHAPTERS, chapterAt, chapterStart, VIDEO, VIDEO_SECS } from '../video';

type FigureId = 'video-desktop' | 'video-mobile' | 'video-sheet';

/** The film, in the three places where the page may show it. */
export interface Film {
  figure(id: FigureId): TemplateResult;
  chapters(id: string, figure: FigureId, labels: OsLabels): TemplateResult;
}

interface FilmOptions {
  /** The chapter that the owner chose or that plays, else the one that the current step is about; 0: none. */
  chapter(): number;
  /** Hears of a chapter chosen or reached; paints the page. */
  onChapter(chapter: number): void;
}

/**
 * One call serves all three figures, so they share the opened set. A second call would start with
 * an empty set and show posters again.
 */
export function createFilm({ chapter, onChapter }: FilmOptions): Film {
  /** A film loads only once it is wanted. */
  const opened = new Set<FigureId>();

  // The order matters: the figure must be marked as opened before onChapter paints, and the video
  // can be looked up only after that paint has put it in place of the poster.
  const play = (id: FigureId, from: number) => {
    // Without a film address the poster stays, and a press on a chapter only moves the mark in the
    // list.
    if (VIDEO.src) opened.add(id);
    onChapter(from);
    const video = document.querySelector<HTMLVideoElement>(`#${id} video`);
    if (!video) return;
    // Several figures may hold a video at once, so the others are paused and only one is heard.
    for (const other of document.querySelectorAll('video')) if (other !== video) other.pause();
    video.currentTime = chapterStart(from);
    // Refused when the owner presses pause at once; the film's own controls are there.
    video.play().catch(() => undefined);
  };
  const follow = (event: Event) => {
    const playing = chapterAt((event.currentTarget as HTMLVideoElement).currentTime);
    // The event comes several times a second; the comparison keeps the page from being painted
    // again within the same chapter.
    if (playing !== chapter()) onChapter(playing);
  };

  return {
    // The value 0, no chapter, becomes 1 here, so that the poster starts the film at its first
    // chapter.
    figure: (id) => html`<figure id=${id} class="film" data-loaded=${opened.has(id) ? '1' : nothing}>
      ${opened.has(id) ? screen(follow) : poster(id, chapter() || 1, play)}
    </figure>`,
    // A press plays in the figure named by the caller, so that figure must be on the page too. The
    // second chapter takes its title from the labels, since it differs with the owner's system.
    chapters: (id, figure, labels) => html`<ol id=${id} class="chapters">
      ${CHAPTERS.map(({ n, title, secs }) => {
        const isActive = n === chapter();
        const inSheet = figure === 'video-sheet';
        return html`<li>
          <button type="button" class="quiet" aria-current=${isActive ? 'true' : nothing} @click=${() => play(figure, n)}>
            <span class="step-mark" data-tone=${isActive ? 'ready' : 'muted'}>${n}</span>
            <span>
              ${n === 2 ? labels.chapter2 : title}
              ${inSheet ? html`<small>مقطع قصير للخطوة ${n}</small>` : nothing}
            </span>
            ${inSheet && isActive && opened.size > 0 ? html`<span class="playing">بيشتغل</span>` : html`<bdi>${clock(secs)}</bdi>`}
          </button>
        </li>`;
      })}
    </ol>`,
  };
}

function screen(follow: (event: Event) => void): TemplateResult {
  return html`<video controls playsinline preload="metadata" src=${VIDEO.src} @timeupdate=${follow}>
    ${
      VIDEO.captions
        ? html`<track kind="captions" default srclang=${VIDEO.captionsLang} label=${VIDEO.captionsLabel} src=${VIDEO.captions} />`
        : nothing
    }
  </video>`;
}

function poster(id: FigureId, from: number, play: (id: FigureId, from: number) => void): TemplateResult {
  // The sheet shows the length of the chapter that its button would start, the other figures that
  // of the whole film.
  const chapterLength = clock(CHAPTERS.find(({ n }) => n === from)?.secs);
  const length =
    id === 'video-sheet'
      ? html`<bdi id="sheet-clock" class="length">0:00 / ${chapterLength}</bdi>`
      : html`<bdi class="length">${clock(VIDEO_SECS)}</bdi>`;
  return html`<div class="poster">
    ${
      VIDEO.src
        ? html`<img src=${VIDEO.poster} alt="" />
          <button type="button" id="${id}-play" aria-label="شغّل الفيديو" @click=${() => play(id, from)}>${icon('play')}</button>
          ${length}`
        : html`<p id="${id}-note">الفيديو قريبًا</p>${id === 'video-sheet' ? length : nothing}`
    }
  </div>`;
}
