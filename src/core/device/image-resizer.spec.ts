/*
 * Checks the arithmetic of the layout alone, without loading or drawing an image.
 */
import { ImageOptions, ImageResizer } from './image-resizer';

// The thumbnail scales by 200 / 400 = 0.5 to 300 × 200; x is trunc(-50 + 0.5) = -49, hence a width
// of 200 + 98 = 298.
it.each<[string, [number, number], ImageOptions, number[]]>([
  ['a wide image by its width', [1000, 500], {}, [0, 0, 640, 320]],
  ['a tall image by its height', [400, 800], {}, [0, 0, 240, 480]],
  ['a wide image never by its height', [300, 100], { maxHeight: 50 }, [0, 0, 300, 100]],
  ['no small image', [100, 100], {}, [0, 0, 100, 100]],
  ['a thumbnail to a full square', [600, 400], { thumbnail: true }, [-49, 0, 298, 200]],
])('reduces %s', (_case, [width, height], options, expected) => {
  const layout = ImageResizer.layOut({ width, height }, options);
  expect([layout.x, layout.y, layout.width, layout.height]).toEqual(expected);
});
