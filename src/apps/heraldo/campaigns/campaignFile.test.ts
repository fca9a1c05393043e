/*
 * Sends a campaign through export and import and compares the ends, then checks which texts are
 * refused and why.
 */
import { expect, it } from 'vitest'
import { campaignAsFile, readCampaignFile } from './campaignFile.ts'

it('carries a campaign to a new draft, and nothing of its readers', () => {
  const content = { blocks: [{ type: 'text', content: { text: 'Hi' } }] }
  // The space and the exclamation mark each become an underscore, which the suffix follows with a
  // third: "Spring___export.json".
  const own = { name: 'Spring !', subject: 'S', preheader: null, type: 'regular', channel: 'email' }
  const campaign = { ...own, content, ab_config: null, tags: ['a'], audience_id: 'secret', id: 'x' }
  const file = campaignAsFile(campaign as never)
  expect(file.name).toBe('Spring___export.json')
  expect(file.text).not.toContain('secret')
  expect(readCampaignFile(file.text)).toEqual({
    ...own,
    name: 'Spring ! (Imported)',
    content,
    ab_config: null,
    tags: ['a'],
  })
})

// Each row breaks one condition: the syntax, the format tag, the name.
it.each([
  ['{', 'could not parse'],
  ['{"_format": "heraldo-export-v2", "campaign": {"name": "x"}}', 'Invalid campaign export format'],
  ['{"_format": "heraldo-export-v1", "campaign": {}}', 'Invalid campaign export format'],
])('refuses %s', (text, reason) => {
  expect(() => readCampaignFile(text)).toThrow(reason)
})
