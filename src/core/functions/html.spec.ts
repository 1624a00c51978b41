/*
 * Compares whole results with literals, once for the escaping of parameter texts and once for the
 * reduction of markup to simple formatting.
 */
import { escapeHtmlParameters, toSimpleMarkup } from '.';

it('escapes texts at any depth and leaves other values', () => {
  expect(
    escapeHtmlParameters({ name: `<a href="x">'&`, count: 2, vessel: { name: 'A<B' } }),
  ).toEqual({
    name: '&lt;a href=&quot;x&quot;&gt;&#39;&amp;',
    count: 2,
    vessel: { name: 'A&lt;B' },
  });
});

it('keeps simple formatting, and nothing that loads, links or covers other things', () => {
  const markup = `<p class="cover" style="position: fixed">Data of <b onclick="steal()">Brest</b><br>&lt;1 kg</p>
    <a href="https://elsewhere"><i>here</i></a><img src="https://elsewhere/seen"><style>* {}</style><!-- -->`;
  // The line break inside the template literal stays as text between the two elements, so
  // whitespace is collapsed before comparing.
  expect(toSimpleMarkup(markup).replace(/\s+/g, ' ')).toBe(
    '<p>Data of <b>Brest</b><br>&lt;1 kg</p> <i>here</i>',
  );
});
