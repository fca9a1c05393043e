/*
 * Checks that merging two people's campaign heads gives a different result depending on who yields
 * only where both changed the same thing in different ways, and that one's own words win then.
 */
import { expect, it } from 'vitest'
import { mergeSettings } from '#lib/marketing/mergeBlocks.ts'
import { type CampaignHead, mergeHeads } from './campaignHead.ts'

const opened: CampaignHead = {
  ...{ name: 'News', subject: 'Tea', preheader: null, tags: ['shop'] },
  ...{ audience_id: null, segment_id: null, former_target: null },
}

// Each case has a name, my changes, their changes and whether the order of the two matters. The
// last one counts as a clash although different columns changed, because segment and audience are
// one choice.
it.each<[string, Partial<CampaignHead>, Partial<CampaignHead>, isAsked: boolean]>([
  ['one writes alone', { subject: 'Green tea' }, {}, false],
  ['nobody wrote', {}, {}, false],
  ['two write in different places', { subject: 'Green tea' }, { tags: ['shop', 'tea'] }, false],
  ['two write the same', { subject: 'Green tea' }, { subject: 'Green tea' }, false],
  ['two change one line', { subject: 'Green tea' }, { subject: 'Black tea' }, true],
  ['two choose other readers', { segment_id: 'bern' }, { audience_id: 'vips' }, true],
])('asks whose words stand only where it matters: %s', (_, mine, theirs, isAsked) => {
  // Each reads lists of their own from the server.
  const own = structuredClone({ ...opened, ...mine })
  const now = structuredClone({ ...opened, ...theirs })
  const change = mergeHeads(opened, own, now, mergeSettings)
  // Swaps the two sides, so that the other person's words win a clash. For "Green tea" against
  // "Black tea" the two results differ, which is the sign that somebody must be asked.
  const yielding = mergeHeads(opened, own, now, (a, b, c) => mergeSettings(a, c, b))
  expect(JSON.stringify(change) !== JSON.stringify(yielding)).toBe(isAsked)
  // Written over what stands there now, the change keeps their edits and adds mine. Choosing a
  // segment also has to clear the audience they chose.
  expect({ ...now, ...change }).toEqual({
    ...now,
    ...mine,
    ...(mine.segment_id && { audience_id: null }),
  })
})
