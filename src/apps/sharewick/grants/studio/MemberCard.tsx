import { X } from 'lucide-react'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import {
  type CohortMember,
  cohortCriteria,
  cohortScore,
  maxCohortScore,
} from '#lib/grants/cohort.ts'
import { grantingRoles } from '#lib/grants/grantingRoles.ts'
import { clamp, numberText, toNumber, typedNumber } from '#lib/number.ts'
import { ScoreRing } from './ScoreRing.tsx'

const roleOptions = grantingRoles.map(({ id, label }) => ({ value: id, label }))

interface MemberCardProps {
  member: CohortMember
  onChange: (change: Partial<CohortMember>) => void
  onRemove: () => void
}

/** One person of a cohort: what they contributed, and what overrules the score. */
export function MemberCard({ member, onChange, onRemove }: MemberCardProps) {
  const who = member.name.trim() || 'this person'
  return (
    <fieldset className="flex items-center gap-4 rounded-lg border bg-card p-3">
      <legend className="sr-only">{who}</legend>
      <ScoreRing
        score={cohortScore(member.scores, cohortCriteria)}
        max={maxCohortScore(cohortCriteria)}
      />
      <div className="flex min-w-0 flex-1 flex-col gap-2">
        <div className="grid grid-cols-[1fr_1fr_10rem] gap-2">
          <Input
            aria-label="Name"
            placeholder="Name"
            value={member.name}
            onValueChange={(name) => onChange({ name })}
          />
          <Input
            aria-label="E-mail"
            placeholder="E-mail"
            type="email"
            value={member.email}
            onValueChange={(email) => onChange({ email })}
          />
          <Select
            aria-label="Role"
            options={roleOptions}
            value={member.bandId}
            onValueChange={(bandId) => onChange({ bandId })}
          />
        </div>
        <div className="grid grid-cols-6 gap-2">
          {cohortCriteria.map(({ id, label, description, max }) => (
            <LabelledNumber
              key={id}
              label={label}
              description={`${description} Up to ${max}.`}
              suffix={`/ ${max}`}
              value={member.scores[id]}
              onChange={(text) =>
                onChange({ scores: { ...member.scores, [id]: clamp(toNumber(text), 0, max) } })
              }
            />
          ))}
          <LabelledNumber
            label="Own units"
            description="Counts instead of score and role."
            value={member.weightOverride}
            onChange={(text) => onChange({ weightOverride: typedNumber(text) ?? undefined })}
          />
          <LabelledNumber
            label="At most"
            description="The most options for this person. The rest goes back to the reserve."
            value={member.cap}
            onChange={(text) => onChange({ cap: typedNumber(text) ?? undefined })}
          />
        </div>
      </div>
      <IconButton icon={X} size="icon-sm" label={`Remove ${who}`} onClick={onRemove} />
    </fieldset>
  )
}

interface LabelledNumberProps {
  label: string
  description: string
  suffix?: string
  value: number | undefined
  onChange: (text: string) => void
}

function LabelledNumber({ label, description, suffix, value, onChange }: LabelledNumberProps) {
  return (
    <div className="min-w-0">
      <Tooltip content={description}>
        <span className="text-muted-foreground text-xs">{label}</span>
      </Tooltip>
      <NumericInput
        aria-label={label}
        suffix={suffix}
        value={numberText(value)}
        onChange={onChange}
      />
    </div>
  )
}
