/*
 * Checks `takenText` together with the Markdown reader, since the warning has to survive as
 * readable text in a document.
 */
import { expect, it } from 'vitest'
import { docText } from '#lib/richText/docText.ts'
import { fromMarkdown } from '#lib/richText/fromMarkdown.ts'
import { takenText } from './runs.ts'

it('takes the warning about unverified decisions along into a document', () => {
  const text = 'So it was held in Varghese v. China Southern Airlines.'
  const taken = takenText({ text, unverified: ['Varghese v. China Southern Airlines'] })
  // The pattern has no asterisks, so the bold marks must have been read as formatting, and the
  // answer must start on a later line than the warning.
  expect(docText(fromMarkdown(taken)).text).toMatch(
    /^Not verified: Varghese v\. China Southern Airlines\..*\n.*So it was held/,
  )
  expect(takenText({ text, unverified: [] })).toBe(text)
})
