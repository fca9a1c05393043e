import { CopyPlus, Ellipsis, Pencil, Plus, ScrollText, Trash2, Zap } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { counted } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { type QueryState, QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { sum } from '#lib/number.ts'
import { timeAgo } from '#lib/relativeTime.ts'
import type { Rule } from '#lib/rules/ruleSteps.ts'
import { RuleDialog } from './RuleDialog.tsx'
import { type ListedRule, missingIn, newRule, type RuleKinds, ruleSummary } from './ruleKinds.ts'

interface RuleListProps {
  kinds: RuleKinds
  rules: QueryState<readonly ListedRule[]>
  canEdit: boolean
  /** Adds a rule, or writes the one with this id. */
  onSave: (rule: Rule & { isActive: boolean }, id?: string) => Promise<unknown>
  onSwitch: (rule: ListedRule, isActive: boolean) => unknown
  onRemove: (rule: ListedRule) => unknown
  onShowRuns?: (rule: ListedRule) => void
  /** Shows what all of them did. */
  onShowLog?: () => void
}

type Edited = { rule?: Rule; id?: string; isActive: boolean }

/** What an app does by itself: rules to switch on and off, and ready-made ones to begin with. */
export function RuleList(props: RuleListProps) {
  const { kinds, rules, canEdit, onSave, onSwitch, onRemove, onShowRuns, onShowLog } = props
  const { one, about } = kinds.called ?? {
    one: 'rule',
    about: 'These wait for something to happen, and then go on by themselves, also at night.',
  }
  const [edited, setEdited] = useState<Edited>()
  const add: Command = {
    id: `${kinds.app}.rule.add`,
    label: `Add ${one}`,
    icon: Plus,
    available: canEdit,
    run: () => setEdited({ isActive: true }),
  }
  useCommands([add])

  const switchRule = (rule: ListedRule, isActive: boolean) => {
    const { filter, steps } = missingIn(kinds, rule)
    // What is still open is filled in first.
    if (isActive && (filter || steps)) return setEdited({ rule, id: rule.id, isActive })
    onSwitch(rule, isActive)
  }
  const remove = async (rule: ListedRule) => {
    const isSure = await confirm({
      title: `Delete “${rule.name}”?`,
      description: 'What it has begun ends here, and its log goes with it.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await onRemove(rule)
  }
  const copy = ({ id: _, ...rule }: ListedRule) =>
    onSave({ ...rule, name: `${rule.name} (copy)`, isActive: false })

  return (
    <div className="flex flex-col gap-4">
      <Toolbar>
        <p className="text-muted-foreground">{about}</p>
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      <QueryView
        query={rules}
        failure={`The ${one}s could not be loaded.`}
        empty={
          <EmptyState
            isSecondOffer
            icon={Zap}
            title={`No ${one}s yet`}
            description={
              kinds.samples?.length
                ? 'Begin with one of those below, or write your own.'
                : `What happens to a ${kinds.noun} can set off the next step by itself.`
            }
            command={canEdit && add}
          />
        }
      >
        {(rows) => (
          <>
            {rows.length > 1 && (
              <p className="flex min-h-7 items-center gap-3 text-muted-foreground text-xs">
                <RuleFigures rules={rows} one={one} />
                {onShowLog && (
                  <Button variant="ghost" size="sm" className="ml-auto" onClick={onShowLog}>
                    <ScrollText aria-hidden /> Log
                  </Button>
                )}
              </p>
            )}
            <ul className="divide-y overflow-hidden rounded-lg border bg-card">
              {rows.map((rule) => (
                <li key={rule.id} className="flex items-center gap-3 py-2.5 pr-2 pl-4">
                  <RuleText kinds={kinds} rule={rule} />
                  <Switch
                    aria-label={`${rule.name} is on`}
                    checked={rule.isActive}
                    disabled={!canEdit}
                    onCheckedChange={(isOn) => switchRule(rule, isOn)}
                  />
                  {(canEdit || onShowRuns) && (
                    <DropdownMenu
                      align="end"
                      trigger={
                        <IconButton
                          icon={Ellipsis}
                          size="icon-sm"
                          label={`More for ${rule.name}`}
                        />
                      }
                    >
                      {onShowRuns && (
                        <MenuItem icon={ScrollText} onClick={() => onShowRuns(rule)}>
                          What it did
                        </MenuItem>
                      )}
                      {canEdit && (
                        <>
                          <MenuItem
                            icon={Pencil}
                            onClick={() =>
                              setEdited({ rule, id: rule.id, isActive: rule.isActive })
                            }
                          >
                            Edit
                          </MenuItem>
                          <MenuItem icon={CopyPlus} onClick={() => void copy(rule)}>
                            Duplicate
                          </MenuItem>
                          <MenuItem icon={Trash2} destructive onClick={() => void remove(rule)}>
                            Delete
                          </MenuItem>
                        </>
                      )}
                    </DropdownMenu>
                  )}
                </li>
              ))}
            </ul>
          </>
        )}
      </QueryView>
      {canEdit && kinds.samples && (
        <Samples kinds={kinds} taken={rules.data ?? []} onTake={onSave} />
      )}
      {edited && (
        <RuleDialog
          kinds={kinds}
          rule={edited.rule}
          onSave={(rule) => onSave({ ...rule, isActive: edited.isActive }, edited.id)}
          onClose={() => setEdited(undefined)}
        />
      )}
    </div>
  )
}

function RuleFigures({ rules, one }: { rules: readonly ListedRule[]; one: string }) {
  const active = rules.filter(({ isActive }) => isActive).length
  const runs = sum(rules.map(({ runCount = 0 }) => runCount))
  const parts = [
    counted(rules.length, one),
    `${active} active`,
    `${rules.length - active} inactive`,
    `ran ${counted(runs, 'time')}`,
  ]
  return parts.join(' · ')
}

function RuleText({ kinds, rule }: { kinds: RuleKinds; rule: ListedRule }) {
  const { name, description, isActive, runCount = 0, lastRunAt, problem } = rule
  return (
    <div className="min-w-0 flex-1">
      <p className={cn('truncate font-medium', !isActive && 'text-muted-foreground')}>{name}</p>
      <p className="truncate text-muted-foreground text-xs" title={description || undefined}>
        {ruleSummary(kinds, rule)}
        {runCount > 0 && ` · ran ${counted(runCount, 'time')}`}
        {lastRunAt && `, last ${timeAgo(lastRunAt, new Date())}`}
      </p>
      {problem && <p className="text-destructive text-xs">Stopped: {problem}</p>}
    </div>
  )
}

interface SamplesProps {
  kinds: RuleKinds
  taken: readonly ListedRule[]
  onTake: RuleListProps['onSave']
}

/** Ready-made rules. Nothing happens until whoever takes one has looked at it and switched it on. */
function Samples({ kinds, taken, onTake }: SamplesProps) {
  const samples = kinds.samples
    ?.map((sample) => newRule(kinds, sample))
    .filter(({ name }) => !taken.some((rule) => rule.name === name))
  if (!samples?.length) return null
  return (
    <section aria-label="Ready to use">
      <h2 className="mb-2 font-medium">Ready to use</h2>
      <ul className="grid grid-cols-1 gap-2 sm:grid-cols-2">
        {samples.map((sample) => (
          <li
            key={sample.name}
            className="flex items-start gap-3 rounded-lg border bg-card py-2.5 pr-2 pl-4"
          >
            <div className="min-w-0 flex-1">
              <p className="font-medium">{sample.name}</p>
              <p className="text-muted-foreground text-xs">
                {sample.description || ruleSummary(kinds, sample)}
              </p>
            </div>
            <Button
              variant="outline"
              size="sm"
              aria-label={`Add ${sample.name}, switched off`}
              onClick={() => onTake({ ...sample, isActive: false })}
            >
              Add
            </Button>
          </li>
        ))}
      </ul>
    </section>
  )
}
