/**
 * How the film in the editor moves. While it is "played", its player shows the pictures, also when that
 * looks for a place; while it is "dragged", others do, and the player waits.
 */
export type FilmMotion = 'still' | 'played' | 'dragged';
