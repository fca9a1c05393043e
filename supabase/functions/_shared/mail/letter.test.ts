/*
 * Builds letters from hostile and ordinary words, and checks what the page escapes, what the plain
 * text keeps and where the names stand.
 */
import { expect, it } from 'vitest'
import { letter } from './letter.ts'

it('shows the words of users as words, in the page and as plain text', () => {
  const evil = `<img src=x onerror="alert('1')">`
  const { html, text } = letter({
    to: 'ann@example.com',
    subject: evil,
    heading: evil,
    paragraphs: [evil],
    button: { label: evil, link: 'https://example.com/?a=1&b="><script>' },
    note: evil,
  })
  // The word onerror may stay as visible text; what matters is that no tag opens.
  expect(html).not.toMatch(/<img|<script/)
  expect(html).toContain('href="https://example.com/?a=1&amp;b=&quot;&gt;&lt;script&gt;"')
  expect(text).toContain(evil)
})

it('puts whose letter it is in front, and the app that sends it at the foot', () => {
  const plain = { to: 'ann@example.com', subject: 'Hi', heading: 'Hi', paragraphs: [] }
  const { html, text } = letter({ ...plain, from: 'Sharewick', company: 'Søn & Co.' })
  expect(html!.indexOf('Søn &amp; Co.')).toBeLessThan(html!.indexOf('Sent with Sharewick'))
  expect(text).toContain('Sent with Sharewick')
  // Without a company the app's name already heads the letter, so no foot is added.
  expect(letter({ ...plain, from: 'Sharewick' }).html).not.toContain('Sent with')
})
