/** Classes for `[animate.enter]` and `[animate.leave]`; the theme says how they move. */
export const fadeInAnimation = 'fade-in';
export const fadeInOutAnimation = { enter: 'fade-in', leave: 'fade-out' };
