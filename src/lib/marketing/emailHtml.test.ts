/*
 * Renders small emails from a few blocks and looks for telling fragments in the HTML, then feeds
 * that HTML or handwritten markup to the mail program quirks and the accessibility check. The last
 * two tests cover fillIn alone, which puts values into the fields in double braces.
 */
import { expect, it } from 'vitest'
import { fillIn } from '../fillIn.ts'
import { renderEmailHtml } from './emailHtml.ts'
import { applyEmailClientQuirks, checkEmailAccessibility } from './emailPreview.ts'

/**
 * Blocks come without an id, and often without content, so each case also runs through what
 * readBlocks puts in: a lone 'header' gets an empty text and is shown as "Header".
 */
const email = (...blocks: [type: string, content?: object][]) =>
  renderEmailHtml({ content: { blocks: blocks.map(([type, content]) => ({ type, content })) } })

// A height of 0 falls back to 24, and '20px' is read as 20. The closing </td> in the last case
// shows that nothing of the script is left behind the paragraph.
it.each([
  [[], 'No content blocks yet'],
  [
    [['header', { text: '<b>' }]],
    '28px;font-weight:700;margin:0 0 16px;color:#1a1a2e">&lt;b&gt;</h1>',
  ],
  [[['spacer', { height: '20px' }]], 'height:20px'],
  [[['spacer', { height: 0 }]], 'height:24px'],
  [[['carousel<i>']], '[carousel&lt;i&gt; block]'],
  [
    [['button', { url: 'javascript:alert(1)', color: 'red;"><script>' }]],
    'background:#e11d48;border-radius:6px;padding:12px 24px"><a href="#"',
  ],
  [
    [['button', { url: ' www.x.example/?to={{email}}' }]],
    'href="https://www.x.example/?to={{email}}"',
  ],
  [[['html', { html: '<p onclick="x()">Hi</p><script>x()</script>' }]], '<p>Hi</p>\n</td>'],
] as [[string, object?][], string][])('renders %j', (blocks, expected) => {
  const html = email(...blocks)
  expect(html).toContain(expected)
  // Holds for every case, so markup in a type, text, colour or link may only come out escaped or
  // not at all.
  expect(html).not.toMatch(/<script|<i>|javascript:/)
})

it('bends the email as each program would', () => {
  expect(renderEmailHtml({ content: { blocks: [{ type: 'header' }] } }, 'mobile')).toContain(
    'font-size:22px',
  )
  const html = email(['button'])
  // Unchanged, since the Gmail rules touch style elements only and this email has inline styles
  // alone.
  expect(applyEmailClientQuirks(html, 'gmail', false)).toBe(html)
  expect(applyEmailClientQuirks(html, 'outlook', false)).not.toContain('border-radius')
  expect(applyEmailClientQuirks(html, '', true)).toContain('<head><style>')
  expect(applyEmailClientQuirks('<p>x</p>', '', true)).toMatch(/^<style>/)
  expect(applyEmailClientQuirks('<style>a{display : FLEX}</style>', 'gmail', false)).toContain(
    'display: block',
  )
})

it('scores what keeps people from reading it', () => {
  const twoHeads = email(['header'], ['header'], ['image'])
  // Two h1 cost 8 once and the picture without alt text costs 15: 100 - 23 = 77.
  expect(checkEmailAccessibility(twoHeads).score).toBe(77)
  const all =
    '<html><h1></h1><h1></h1><table></table><img><a href="#"> </a><p style="color: #ccc;font-size: 11px">'
  // All seven checks fail: two errors, three warnings and two infos make 30 + 24 + 6 = 60.
  expect(checkEmailAccessibility(all)).toMatchObject({ score: 40, issues: { length: 7 } })
})

it('fills in names as text, never as markup', () => {
  // "constructor" exists on every plain object by inheritance, and must still count as an unknown
  // field.
  expect(
    fillIn('Dear {{ first_name }}{{nobody}}{{constructor}},', { first_name: '<img src=x>' }),
  ).toBe('Dear &lt;img src=x&gt;,')
})

it.each([
  ['Hello {{first_name}},', 'Hello,'],
  ['<p>Hello {{first_name}} {{last_name}},<br>news', '<p>Hello,<br>news'],
  ['<p>{{first_name}}, your news</p>', '<p>your news</p>'],
  ['Welcome, {{first_name}}', 'Welcome'],
  ['Welcome, {{first_name}}!', 'Welcome!'],
  ['Dear {{first_name}} {{known}},', 'Dear  , x,'],
  ['Hi, {{first_name}} <b>news</b>', 'Hi, <b>news</b>'],
  ['{{known}}{{first_name}}km of {{first_name}}km', ' , xkm of km'],
  [
    '<a href="https://x.example/?n={{first_name}}&amp;a=1">',
    '<a href="https://x.example/?n=&amp;a=1">',
  ],
])('closes the gap of an empty field in %j', (text, expected) => {
  // A blank or null value takes the space and comma around it along, while a known value keeps its
  // own.
  expect(fillIn(text, { first_name: ' ', last_name: null, known: ' , x' })).toBe(expected)
})
