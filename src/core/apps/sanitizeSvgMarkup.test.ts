// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { sanitizeSvgMarkup } from './sanitizeSvgMarkup.ts'

const drawing = (inside: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" viewBox="0 0 32 32">${inside}</svg>`

test('an uploaded drawing loses everything that acts and takes the size of its place', () => {
  const cleaned = sanitizeSvgMarkup(
    '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64" onload="steal()"><script>steal()</script><path d="M0 0h8"/></svg>',
  )
  expect(cleaned).toMatch(/viewBox="0 0 24 24"/)
  expect(cleaned).toContain('<path d="M0 0h8">')
  expect(cleaned).not.toMatch(/onload|script|steal|width|height/)
})

test.each([
  ['a script address behind a space, in mixed letters', '<a href=" jAvaScript:steal()">x</a>'],
  ['a script address split by a tab', '<a href="java&#9;script:steal()">x</a>'],
  ['a script address split by a line break', '<a xlink:href="java&#10;script:steal()">x</a>'],
  ['a page inside the address', '<a href="data:text/html,steal()">x</a>'],
  ['a drawing borrowed from an address', '<use href="data:image/svg+xml,steal()#a"/>'],
  ['an animation that writes the address', '<a><set attributeName="href" to="steal()"/>x</a>'],
  ['a style sheet from elsewhere', '<style>@import "https://steal()"</style>'],
  ['a style that calls elsewhere', '<style>path{fill:u\\72l(https://steal())}</style>'],
  ['a picture', '<image href="https://steal()/a.png"/>'],
  ['a filter’s picture', '<filter><feImage href="https://steal()/a.png"/></filter>'],
  ['a colour from elsewhere', '<path fill="url(https://steal()#a)" d="M0 0h8"/>'],
  ['a mask written in codes', '<path mask="u&#114;l(https://steal()#a)" d="M0 0h8"/>'],
  ['a style of its own', '<path style="fill:red;background:URL( https://steal())"/>'],
  ['a choice of pictures', '<path style="cursor:image-set(\'https://steal()\' 1x)"/>'],
  ['a drawing borrowed from an address outside', '<use href="https://steal()#a"/>'],
  ['a page in the drawing', '<foreignObject><iframe src="https://steal()"/></foreignObject>'],
])('%s does not pass', (_, inside) => {
  expect(sanitizeSvgMarkup(drawing(inside))).not.toContain('steal')
})

test.each([
  '<a href="https://example.com/about">x</a>',
  '<use href="#mark"></use>',
  '<path fill="url(#paint)" stroke="currentColor" d="m1 2 3 4"></path>',
  '<linearGradient id="paint"><stop offset="1" stop-color="#fff"></stop></linearGradient>',
  '<style>.cls-1{fill:#197af0}</style>',
  '<image href="data:image/png;base64,AA=="></image>',
])('%s stays', (inside) => {
  expect(sanitizeSvgMarkup(drawing(inside))).toContain(inside)
})

test.each(['', 'no drawing', '<SVG></SVG>', '<svg><g></svg>', '<p><svg'])(
  '%j is no drawing',
  (text) => expect(sanitizeSvgMarkup(text)).toBeUndefined(),
)
