/*
 * Checks two promises of landing pages: nothing written in them becomes markup or an unwanted
 * link, and contents stay with their sections through storing and reading.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { LandingSections } from './LandingSections.tsx'
import { readSections, storedSections } from './sections.ts'

it('shows whatever was written as text, and leads nowhere but to the web', () => {
  const script = '<script>alert(1)</script>'
  // The first entry tries each way in: heading, text, link and picture. The second lacks a scheme
  // and should gain https.
  const contents = [
    { heading: script, text: script, button: 'Go', url: 'javascript:alert(1)', image: 'data:,x' },
    { heading: 'Buy', button: 'Buy', url: 'shop.example/now' },
  ]
  const sections = readSections(['hero', 'cta'], contents)
  const html = renderToStaticMarkup(<LandingSections sections={sections} forms={[]} />)
  expect(html).not.toMatch(/<script|javascript:|data:/)
  expect(html).toContain('href="https://shop.example/now"')
})

it('keeps what each section says when one between them goes', () => {
  const all = readSections(['hero', 'text', 'text'], [{ text: 'a' }, { text: 'b' }, { text: 'c' }])
  // Removes the middle section; its content must go too, or “b” would move up.
  const { sections, contents } = storedSections(all.toSpliced(1, 1))
  expect(readSections(JSON.parse(sections), contents).map(({ content }) => content.text)).toEqual([
    'a',
    'c',
  ])
})
