// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { workTime } from '../../../tests/ground/workTime.ts'
import { hasOwnColours, mailPage, wantsOutsidePictures } from './mailPage.ts'
import { sanitizeEmailHtml } from './sanitizeEmailHtml.ts'

/**
 * How a link comes out: `target` and `rel` are set whatever the mail wrote, and follow `href` in
 * this order.
 */
const link = (href: string) => `<a href="${href}" target="_blank" rel="noopener noreferrer">x</a>`

// Compared as exact markup. An address that isn't allowed becomes "#" while its element stays, and
// that goes for a "data:" picture too, as `src` takes only http, https and cid. The style in the
// head is lost because only the body is given back.
it.each([
  ['', ''],
  ['<a href="  JavaScript:alert(1)" target="_self">x</a>', link('#')],
  ['<a href="java\nscript:alert(1)">x</a>', link('#')],
  ['<a href="sharewick://open">x</a>', link('#')],
  ['<a href="/settings">x</a>', link('#')],
  ['<a href="mailto:ann@example.com">x</a>', link('mailto:ann@example.com')],
  ['<a href="https://x.example/a?b">x</a>', link('https://x.example/a?b')],
  ['<img src="data:image/png;base64,AA">', '<img src="#">'],
  [
    '<img src="https://x.example/a.png" onerror="alert(1)" style="width:1px">',
    '<img src="https://x.example/a.png" style="width:1px">',
  ],
  ['a<!--b--><svg onload="alert(1)"><a href="x">y</a></svg><math></math>c', 'a<!--b-->c'],
  ['<head><style>a{}</style></head><body><style>b{}</style></body>', '<style>b{}</style>'],
])('cleans %j', (html, cleaned) => expect(sanitizeEmailHtml(html)).toBe(cleaned))

// The form goes with all that it holds, so its input and button don't move up into the cell.
it('takes a form out of its cell, and leaves the cell', () => {
  const html =
    '<table><tbody><tr><td><form><input><button>Go</button></form></td></tr></tbody></table>'
  expect(sanitizeEmailHtml(html)).toBe('<table><tbody><tr><td></td></tr></tbody></table>')
})

it('cuts outside pictures out of the page, and nothing out of what a mail says', () => {
  // Both look like something that loads, but one is text and the other the value of a `title`, and
  // neither is an attribute that gets removed.
  const html =
    '<p>Write src="https: here</p><b title="<meta http-equiv=refresh content=0;url=//spy.example>">x</b>'
  expect(mailPage(html)).toContain('Write src="https: here</p><b title="')
})

it('shows a picture as often as a page bears, and nothing for a name that no picture has', () => {
  // Every plain object inherits `constructor`, so a careless lookup would find something under
  // that name.
  const html = '<img src="cid:constructor">'.concat('<img src="cid:a">'.repeat(1000))
  const page = mailPage(html, { pictures: { a: `data:image/png;base64,${'A'.repeat(1_000_000)}` } })
  expect(page).toContain('cid:constructor')
  // All thousand pictures would come to about 1,000,000,000 characters, so most of them have to be
  // left out.
  expect(page.length).toBeLessThan(40_000_000)
})

it('looks through a mail at once that is written to be looked through for ever', () => {
  const start = workTime()
  // Neither the tags begun inside the comment nor the "url(" without an address count as pictures,
  // however often they are repeated.
  expect(wantsOutsidePictures(`<!--${'<img '.repeat(60_000)}--><p>${'url( '.repeat(20_000)}`)).toBe(
    false,
  )
  expect(workTime() - start).toBeLessThan(2000)
})

it('loads nothing from outside until somebody asks for it, and puts in what came along', () => {
  const html = '<img src="cid:logo%40x"><img src="https://spy.example/1.gif">'
  expect(wantsOutsidePictures(html)).toBe(true)
  // A link loads nothing before it is pressed, and a "cid:" picture came with the mail.
  expect(wantsOutsidePictures('<a href="https://x.example">x</a><img src="cid:a">')).toBe(false)
  // The mail writes `logo%40x` for the id `logo@x`, so the name is decoded before it is looked up.
  // No picture in it asks for `evil`.
  const pictures = { 'logo@x': 'data:image/png;base64,AA', evil: '"><script>' }
  const page = mailPage(html, { pictures })
  expect(page).toContain("default-src 'none'; img-src data:; style-src 'unsafe-inline'")
  expect(page).toContain('<img src="data:image/png;base64,AA">')
  expect(mailPage(html, { hasOutsidePictures: true })).toContain('img-src data: https: http:')
})

// Colours count only in attributes, inline styles and style sheets. The same words in a title or
// in the text say nothing about looks.
it.each([
  ['<p style="font-family:Arial">Hi <b>Ann</b></p>', false],
  ['<p title="color=red">background: none</p>', false],
  [`<p title="${'<'.repeat(500_000)}">Hi</p>`, false],
  ['<p style="COLOR: red">Hi</p>', true],
  ['<table bgcolor="#222"><tr><td>Hi</td></tr></table>', true],
  ['<style>p { background: #222 }</style><p>Hi</p>', true],
])('writes a mail without colours of its own on the page around it', (html, isColoured) => {
  expect(hasOwnColours(html)).toBe(isColoured)
  const dark = mailPage(html, { isDark: true })
  // A mail with colours of its own keeps a light page even in the dark theme, as they were chosen
  // without knowing of it.
  expect(dark.includes('color-scheme:dark')).toBe(!isColoured)
})

// Nothing is added where the link leads to the place named or to one below it:
// "login.bank.example" ends with ".bank.example". To begin with that name isn't enough, as
// "bank.example.evil.example" belongs to "evil.example".
it.each([
  ['https://evil.example/login', 'https://www.bank.example/login', ' (evil.example)'],
  ['https://bank.example.evil.example', 'bank.example', ' (bank.example.evil.example)'],
  ['https://www.bank.example/login?a', 'bank.example', ''],
  ['https://login.bank.example', 'www.bank.example', ''],
  ['https://news.example/1', 'Read more', ''],
])('says that %s hides behind “%s”', (href, words, said) => {
  const page = mailPage(sanitizeEmailHtml(`<a href="${href}" title="Your bank">${words}</a>`))
  // Starts at the body, as the styles in the head would count as text as well.
  document.body.innerHTML = page.slice(page.indexOf('<body'))
  expect(document.body.textContent).toBe(words + said)
  // The title that the mail gave its link has been replaced by the real address.
  expect(document.querySelector('a')?.title).toBe(href)
})
