/** How long the comments of any record may be. */
export const COMMENTS_MAX_LENGTH = 2000;
