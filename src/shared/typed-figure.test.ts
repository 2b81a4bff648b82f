import { expect, test } from 'vitest';
import { TYPED_FIGURE, TYPED_FIGURE_ABOVE_0, typedFigure } from './typed-figure';

test.each([
  ['1250.75', 1250.75],
  ['١٢٫٥', 12.5],
  ['.5', 0.5],
  ['-3', -3],
])('%s is read as %d', (typed, figure) => {
  expect(typed).toMatch(new RegExp(`^(?:${TYPED_FIGURE})$`, 'v'));
  expect(typedFigure(typed)).toBe(figure);
});

test.each(['1,5', '1٬250', '1.2.3', '5.', '', '-', '1e3'])('"%s" is refused', (typed) => {
  expect(typed).not.toMatch(new RegExp(`^(?:${TYPED_FIGURE})$`, 'v'));
});

test.each(['0', '0.0', '-3'])('%s is not above 0', (typed) => {
  expect(typed).not.toMatch(new RegExp(`^(?:${TYPED_FIGURE_ABOVE_0})$`, 'v'));
});
