/*
 * Packs the three nullable target fields of a campaign into the one string that a select needs,
 * and unpacks the chosen string into three fields again. Both directions share one format: a kind,
 * a space and an id, or a bare word for the two choices that have no id.
 */
import { writeFigure } from '#core/ui/notation.ts'
import { Select } from '#core/ui/Select.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { audiences, segments } from '../records/audiences.ts'

interface Target {
  audience_id: string | null
  segment_id: string | null
  /** The name of a list that it was for and that is gone. */
  former_target: string | null
}

interface TargetChoiceProps {
  campaign: Target
  onChange: (target: Target) => void
}

/** Whom a campaign is for: everyone, an audience or a segment. */
export function TargetChoice({ campaign, onChange }: TargetChoiceProps) {
  const { workspaceId } = useMarketing()
  const lists = audiences.useList(workspaceId).rows
  const found = segments.useList(workspaceId).rows
  // An audience wins over a segment, and either of them over the name of a deleted list, so a
  // record with several fields set still shows as one choice.
  const value = campaign.audience_id
    ? `audience ${campaign.audience_id}`
    : campaign.segment_id
      ? `segment ${campaign.segment_id}`
      : campaign.former_target
        ? 'former'
        : 'everyone'
  return (
    <Select
      value={value}
      onValueChange={(choice) => {
        // "segment 42" splits into the kind "segment" and the id "42"; "everyone" has no second
        // part, so its id falls back to null. Every choice writes all three fields, which leaves
        // at most one of them set.
        const [kind, id = null] = choice.split(' ')
        onChange({
          audience_id: kind === 'audience' ? id : null,
          segment_id: kind === 'segment' ? id : null,
          former_target: kind === 'former' ? campaign.former_target : null,
        })
      }}
      options={[
        ...(campaign.former_target
          ? [{ value: 'former', label: campaign.former_target, detail: 'Deleted' }]
          : []),
        { value: 'everyone', label: 'Everyone who is subscribed' },
        ...(lists.length
          ? [
              {
                label: 'Audiences',
                options: lists.map(({ id, name, subscriber_count }) => ({
                  value: `audience ${id}`,
                  label: name,
                  detail: writeFigure(subscriber_count),
                })),
              },
            ]
          : []),
        ...(found.length
          ? [
              {
                label: 'Segments',
                options: found.map(({ id, name, match_count }) => ({
                  value: `segment ${id}`,
                  label: name,
                  detail: writeFigure(match_count),
                })),
              },
            ]
          : []),
      ]}
    />
  )
}
