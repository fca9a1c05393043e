/*
 * Plans a funding round from its candidates: a bar compares the included allocations with the
 * target, each row opens to its details, and kept line-ups can be applied again. The candidate
 * records are the shared state, as both the checkbox and the line-up menu write the included flag
 * to them, and the totals are derived from the rows at each render. The active round gives the
 * target and the scope of the line-ups.
 */
import { BookmarkPlus, Layers } from 'lucide-react'
import { useState } from 'react'
import { entryCommands } from '#core/registers/entryCommands.ts'
import { RegisterDialog } from '#core/registers/RegisterDialog.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { StackedBar } from '#core/ui/Bar.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { exactSum } from '#lib/number.ts'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge } from '../../parts/marks.tsx'
import { useMoney } from '../../parts/money.ts'
import { NoteBox, Points } from '../../parts/NoteBox.tsx'
import { OpenEntries } from '../../parts/OpenEntries.tsx'
import { RowHead } from '../../parts/RowHead.tsx'
import { useFundraiseState } from '../../records/fundraise.ts'
import {
  COMPATIBILITY_LEVELS,
  candidates,
  presets,
  SYNDICATE_ROLES,
  type SyndicateCandidate,
  type SyndicatePreset,
} from './syndicate.ts'

/** Who fills the round, and how much each takes. */
export default function SyndicateBuilder() {
  // An allocation that was not set shows as 0, just as Filling counts it.
  const { short } = useMoney()
  return (
    <OpenEntries
      register={candidates}
      summary={(rows) => <Filling rows={rows} />}
      tools={<Presets />}
      head={(row) => (
        <RowHead title={row.name}>
          {row.boardSeat && <Badge>Board seat</Badge>}
          {row.proRata && <Badge>Pro-rata</Badge>}
          <LookBadge look={lookOf(SYNDICATE_ROLES, row.role)} />
          <span className="w-20 text-right tabular-nums">{short(row.allocatedAmount ?? 0)}</span>
        </RowHead>
      )}
      body={(row) => <CandidateBody row={row} />}
    />
  )
}

/**
 * With a target of 1,000,000 and included allocations of 400,000 and 250,000, planned is 650,000
 * and the bar ends in a part of 350,000 for the gap. With 1,100,000 planned, missing is -100,000:
 * the aside says too much and the bar gets no such part.
 */
function Filling({ rows }: { rows: readonly SyndicateCandidate[] }) {
  const { activeRound } = useFundraiseState()
  const { short, money } = useMoney()
  // Candidates outside the line-up count neither in the sum nor in the bar, even when they carry
  // an allocation.
  const included = rows.filter((row) => row.included)
  const planned = exactSum(included.map(({ allocatedAmount }) => allocatedAmount ?? 0))
  const missing = activeRound.targetAmount - planned
  return (
    <Panel
      title={`${short(planned)} of ${short(activeRound.targetAmount)} planned`}
      aside={
        <span className={missing > 0 ? 'text-warning' : 'text-success'}>
          {missing > 0
            ? `${short(missing)} missing`
            : missing < 0
              ? `${short(-missing)} too much`
              : 'Filled'}
        </span>
      }
    >
      <StackedBar
        label="The round by its investors"
        parts={[
          ...included.map(({ id, name, allocatedAmount = 0 }) => ({
            id,
            label: name,
            value: allocatedAmount,
            text: money(allocatedAmount),
          })),
          ...(missing > 0
            ? [
                {
                  id: 'missing',
                  label: 'Missing',
                  value: missing,
                  text: money(missing),
                  color: 'var(--accent)',
                },
              ]
            : []),
        ]}
      />
    </Panel>
  )
}

/**
 * A check range with just a smallest value reads "to any size", and one with just a largest value
 * starts at 0. The compatibility list defaults to empty so that its length can be tested on
 * records without one.
 */
function CandidateBody({ row }: { row: SyndicateCandidate }) {
  const { canEdit } = useFundraiseState()
  const { short } = useMoney()
  const { id, included, minCheck, maxCheck, mandateScore, compatibility = [] } = row
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-x-6 gap-y-2">
        <Checkbox
          label="In the line-up"
          checked={included}
          disabled={!canEdit}
          onCheckedChange={(isIn) => candidates.records.update({ id, included: isIn } as never)}
        />
        {(minCheck || maxCheck) && (
          <span className="text-muted-foreground">
            Writes checks of {short(minCheck ?? 0)} to {maxCheck ? short(maxCheck) : 'any size'}
          </span>
        )}
        {mandateScore && <span className="text-muted-foreground">Fits {mandateScore}/100</span>}
      </div>
      <div className="grid grid-cols-1 gap-3 @2xl/view:grid-cols-2">
        <NoteBox title="Strengths" hue="emerald">
          <Points items={row.strengths} mark="✓" />
        </NoteBox>
        <NoteBox title="Concerns" hue="amber">
          <Points items={row.concerns} />
        </NoteBox>
      </div>
      {compatibility.length > 0 && (
        <p className="flex flex-wrap items-center gap-2">
          {compatibility.map(({ id: key, name, level }) => (
            <span key={key} className="flex items-center gap-1.5">
              {name} <LookBadge look={lookOf(COMPATIBILITY_LEVELS, level)} />
            </span>
          ))}
        </p>
      )}
    </div>
  )
}

/** Line-ups that somebody kept, each a press away. */
function Presets() {
  const { activeRound, canEdit } = useFundraiseState()
  const { rows } = candidates.records.useList(activeRound.id)
  const { rows: kept } = presets.records.useList(activeRound.id)
  // Undefined keeps the dialog closed, and 'new' opens it for the line-up now on screen.
  const [edited, setEdited] = useState<SyndicatePreset | 'new'>()
  // This return must stay below the hooks, since React needs the same hooks in the same order at
  // each render.
  if (!canEdit || rows.length === 0) return null
  // Makes the flags match the preset. If A and B are in and the preset lists B and C, A is
  // switched off, C is switched on and B is not written. A candidate added after the preset was
  // kept is not on its list and is switched off; a listed id without a row is passed over.
  const use = ({ investors }: SyndicatePreset) => {
    for (const { id, included } of rows) {
      const isIn = investors.includes(id)
      if (included !== isIn) void candidates.records.update({ id, included: isIn } as never)
    }
  }
  const investors = rows.filter(({ included }) => included).map(({ id }) => id)
  return (
    <>
      <DropdownMenu
        trigger={
          <Button variant="outline">
            <Layers aria-hidden />
            Line-ups
          </Button>
        }
      >
        {kept.map((preset) => (
          <MenuItem key={preset.id} icon={Layers} onClick={() => use(preset)}>
            {preset.name}
          </MenuItem>
        ))}
        {kept.map((preset) => {
          // Takes the last command as the deletion, so entryCommands has to keep it in that place.
          // An empty list gives undefined, and the guard below then shows no item.
          const [remove] = entryCommands(presets, preset, setEdited).slice(-1)
          return (
            remove && (
              <CommandItem
                key={remove.id}
                command={{ ...remove, label: `Delete ${preset.name}` }}
              />
            )
          )
        })}
        <MenuItem icon={BookmarkPlus} onClick={() => setEdited('new')}>
          Keep this line-up
        </MenuItem>
      </DropdownMenu>
      {edited && (
        <RegisterDialog
          register={{
            ...presets,
            records: {
              ...presets.records,
              // The form has no field for the investors, so this wrapper adds the ids of the
              // current line-up, spread last so that they win. Copying the register and its
              // records leaves the shared ones unchanged.
              add: (values: object) => presets.records.add({ ...values, investors } as never),
            },
          }}
          scopeId={activeRound.id}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
