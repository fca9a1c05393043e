/*
 * Shows pairs of an Outlook person and a Dealwright person and lets somebody choose, field by
 * field, whose value is kept. The pairs come from sync.contactsDiffData, while the picks live in
 * local state under a key for each pair, so they are gone once the screen closes. A card reports
 * each pick upwards and gets the merged picks back as a prop. The button sends all pairs in one
 * call, with or without picks, and then goes back.
 */
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { SectionFrame } from '../cards.tsx'
import { ChoiceButton } from './ChoiceButton.tsx'
import {
  type FuzzyMatch,
  type MergeField,
  mergeFields,
  type OutlookScreenProps,
} from './useOutlookSync.ts'

/**
 * A field that is absent was not picked, which differs from a field picked with an empty text.
 */
type Picked = Partial<Record<MergeField, string>>

/**
 * Both ids are needed, since one person may stand in several pairs. Ids 7 and 12 give "7 12",
 * which serves as React key and as key of the picks.
 */
const keyOf = ({ outlook, dealwright }: FuzzyMatch) => `${outlook.id} ${dealwright.id}`

/** People who may be the same here and there. Where nothing is picked, both stay as they are. */
export function MergeContactsScreen({ sync, onBack }: OutlookScreenProps) {
  const { fuzzy_matches: matches } = sync.contactsDiffData
  // Starts empty, so reading a pair gives undefined until its first pick; the readers below fall
  // back to {}.
  const [picked, setPicked] = useState<Record<string, Picked | undefined>>({})
  // Builds one entry for each pair, also for those without a pick, whose fields are then {}.
  const merge = async () => {
    await sync.mergeContacts(
      matches.map((match) => ({
        dealwright_id: match.dealwright.id,
        outlook_id: match.outlook.id,
        fields: picked[keyOf(match)] ?? {},
      })),
    )
    // Runs after the await, so the screen stays until the call has settled.
    onBack()
  }
  return (
    <SectionFrame
      title="Merge Contacts"
      description={`${matches.length} fuzzy match(es) - pick which fields to keep`}
      onBack={onBack}
    >
      <div className="flex max-h-100 flex-col gap-3 overflow-y-auto">
        {matches.map((match) => (
          <FuzzyMatchCard
            key={keyOf(match)}
            match={match}
            picked={picked[keyOf(match)] ?? {}}
            onPick={(fields) =>
              setPicked({ ...picked, [keyOf(match)]: { ...picked[keyOf(match)], ...fields } })
            }
          />
        ))}
      </div>
      <div className="flex items-center gap-3">
        <Button onClick={merge}>Merge All ({matches.length})</Button>
        <p className="text-muted-foreground text-xs">
          Where you pick nothing, both stay as they are.
        </p>
      </div>
    </SectionFrame>
  )
}

interface FuzzyMatchCardProps {
  match: FuzzyMatch
  picked: Picked
  onPick: (fields: Picked) => void
}

/**
 * Draws a row for each merge field that has a value on at least one side. Where both sides hold
 * the same value, picking either marks just the Outlook button, because the other one also
 * requires that the values differ. A click hands up a single field, such as { phone: '123' }, and
 * the parent spreads it over the earlier picks of that pair.
 */
const FuzzyMatchCard = ({ match, picked, onPick }: FuzzyMatchCardProps) => {
  const { outlook, dealwright, similarity } = match
  return (
    <Card className="flex flex-col gap-2 p-3">
      <h3 className="flex items-center gap-2 font-medium">
        {outlook.name} - {dealwright.name}
        <Badge>{similarity}% match</Badge>
      </h3>
      {mergeFields
        .filter((field) => outlook[field] || dealwright[field])
        .map((field) => (
          <fieldset key={field} className="grid grid-cols-2 gap-2">
            <legend className="mb-1 text-muted-foreground text-xs uppercase">{field}</legend>
            <ChoiceButton
              side="outlook"
              isChosen={picked[field] === outlook[field]}
              onClick={() => onPick({ [field]: outlook[field] })}
            >
              {outlook[field] || '-'}
            </ChoiceButton>
            <ChoiceButton
              side="dealwright"
              isChosen={picked[field] === dealwright[field] && picked[field] !== outlook[field]}
              onClick={() => onPick({ [field]: dealwright[field] })}
            >
              {dealwright[field] || '-'}
            </ChoiceButton>
          </fieldset>
        ))}
    </Card>
  )
}
