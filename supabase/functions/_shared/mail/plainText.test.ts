/*
 * Turns small pages into text and compares the result to the letter, line breaks included, since
 * these carry the structure once the tags are gone.
 */
import { expect, it } from 'vitest'
import { plainLetter, plainText } from './plainText.ts'

it('reads a page as a plain letter', () => {
  const page =
    '<head><title>x</title></head><style>p > a {}</style><p>Hi <a class="b" href="https://a.test/?a=1&amp;b=2">Ann</a>,</p><STYLE>i {}</style ><p>1 &lt; 2 &euro;&nbsp;&#8217;<br><img src="x" alt="A map"></p>'
  expect(plainText(page)).toBe('Hi Ann (https://a.test/?a=1&b=2),\n1 < 2 € ’\nA map')
})

it('keeps what a picture shows apart from the button below it', () => {
  const page =
    '<img alt="Tea" style="display:block"><table><tr><td><a href="https://a.test">Buy</a></td></tr></table>'
  expect(plainText(page)).toBe('Tea\nBuy (https://a.test)')
})

it('keeps the signs and numbers of lists', () => {
  const page =
    '<p>Both:</p> <ul> <li>Lamp</li> <li><p>Bulbs</p><ol><li>warm</li><li>cold</li></ol></li></ul>Bye'
  // The blank line before "1." is the end of the paragraph plus the break that starts an item. The
  // inner list's end adds none; only the outermost one does, before "Bye".
  expect(plainText(page)).toBe('Both:\n\n• Lamp\n• Bulbs\n\n1. warm\n2. cold\nBye')
})

it.each([
  '<ul><li>',
  '<style ',
  '<a href="x">',
  '<a ',
  '<img alt="',
  ' href="x"',
  ' alt="',
  '&nbsp;',
  '<',
])('comes to the end of a page that is full of “%s”', (part) => {
  // Half a million characters of unfinished tags: a pattern that searched to the end from each
  // would exceed the test's time limit.
  expect(plainText(`Hi <a <img${part.repeat(500_000 / part.length)}`)).toMatch(/^Hi/)
})

it('marks what is quoted, and what was quoted there', () => {
  const quote = '<blockquote>Can we<br><br>meet?<blockquote>Hello</blockquote></blockquote>'
  expect(plainLetter(`<p>Yes.</p><p>Ann wrote:</p>${quote}<p>Ben</p>`)).toBe(
    'Yes.\nAnn wrote:\n> Can we\n>\n> meet?\n>> Hello\nBen',
  )
})
