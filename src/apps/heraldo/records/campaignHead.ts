import type { Row } from '#core/data/client.ts'
import { sameCell } from '#lib/databases/mergeCell.ts'
import type { mergeSettings } from '#lib/marketing/mergeBlocks.ts'

/** What stands above the blocks of a campaign. */
export type CampaignHead = Pick<
  Row<'heraldo_campaigns'>,
  'name' | 'subject' | 'preheader' | 'audience_id' | 'segment_id' | 'former_target' | 'tags'
>

/** Whom a campaign is for is a single choice, in several columns. */
const partsOf = ({ name, subject, preheader, tags, ...target }: CampaignHead) => ({
  name,
  subject: subject ?? '',
  preheader: preheader ?? '',
  tags,
  target: [target.audience_id, target.segment_id, target.former_target],
})

/** What two people's heads become: only what is to be written over what stands there now. */
export function mergeHeads(
  opened: CampaignHead,
  own: CampaignHead,
  now: CampaignHead,
  merge: typeof mergeSettings,
): Partial<CampaignHead> {
  const before = partsOf(now)
  const { target, ...texts } = merge(partsOf(opened), partsOf(own), before)
  const [audience_id = null, segment_id = null, former_target = null] = target
  return {
    // An empty text that nobody touched stays as it is stored: it was reviewed like that.
    ...Object.fromEntries(
      Object.entries(texts).filter(([key, text]) => !sameCell(text, before[key as 'name'])),
    ),
    ...{ audience_id, segment_id, former_target },
  }
}
