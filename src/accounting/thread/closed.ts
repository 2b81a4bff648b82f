/** What the thread answers for books that are not open in it. */
export const BOOKS_CLOSED = 'BOOKS_CLOSED';
