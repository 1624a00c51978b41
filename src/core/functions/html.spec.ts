import { escapeHtmlParameters } from '.';

it('escapes texts at any depth and leaves other values', () => {
  expect(
    escapeHtmlParameters({ name: `<a href="x">'&`, count: 2, vessel: { name: 'A<B' } }),
  ).toEqual({
    name: '&lt;a href=&quot;x&quot;&gt;&#39;&amp;',
    count: 2,
    vessel: { name: 'A&lt;B' },
  });
});
