import { ChevronDown, Copy, FilePlus, Pencil, Pin, PinOff, Save, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { CommandButton, CommandItem } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { DropdownMenu, MenuChoice, MenuSeparator } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { ScenarioDialog } from './ScenarioDialog.tsx'
import { useActiveScenario, type WorkingScenario } from './useActiveScenario.ts'
import type { EquityScenario } from './useScenarios.ts'

/** Which scenario this is, and everything that is done with it as a whole. */
export function ScenarioBar(props: WorkingScenario) {
  const { draft, scenarios, onChange } = props
  const { canEdit } = useEquity()
  const { active, isChanged, ...scenario } = useActiveScenario(props)
  const [naming, setNaming] = useState<'new' | 'rename'>()

  const save: Command = {
    id: 'scenario.save',
    label: 'Save scenario',
    icon: Save,
    group: 'Scenarios',
    available: canEdit && (isChanged || !active),
    run: () =>
      active ? scenario.save(active.name, active.description, active.id) : setNaming('new'),
  }
  const anew: Command = {
    id: 'scenario.new',
    label: 'New scenario',
    icon: FilePlus,
    group: 'Scenarios',
    run: scenario.startAnew,
  }
  useCommands([save, anew])
  const commandsOf = (saved: EquityScenario): Command[] => [
    { id: 'scenario.copy', label: 'Save as new…', icon: Copy, run: () => setNaming('new') },
    { id: 'scenario.rename', label: 'Rename…', icon: Pencil, run: () => setNaming('rename') },
    {
      id: 'scenario.pin',
      label: saved.is_pinned ? 'Unpin' : 'Pin to the top',
      icon: saved.is_pinned ? PinOff : Pin,
      run: () => scenario.pin(saved),
    },
    {
      id: 'scenario.delete',
      label: 'Delete scenario',
      icon: Trash2,
      destructive: true,
      run: () => scenario.remove(saved),
    },
  ]

  return (
    <Toolbar>
      <DropdownMenu
        trigger={
          <Button variant="outline" className="max-w-72">
            <span className="truncate">
              {active?.name ?? draft.activeScenarioName ?? 'New scenario'}
            </span>
            <ChevronDown aria-hidden className="text-muted-foreground" />
          </Button>
        }
      >
        {scenarios.length > 0 && (
          <>
            <MenuChoice
              label="Saved scenarios"
              value={active?.id ?? ''}
              onValueChange={scenario.open}
              options={scenarios.map((saved) => ({
                value: saved.id,
                label: <ScenarioName scenario={saved} />,
              }))}
            />
            <MenuSeparator />
          </>
        )}
        <CommandItem command={anew} />
      </DropdownMenu>
      {active && isChanged && (
        <span role="status" className="text-muted-foreground text-xs">
          Changed since it was saved
        </span>
      )}
      <div className="ml-auto flex flex-wrap items-center gap-2">
        {scenarios.length > 0 && (
          <Select
            aria-label="Compare with"
            className="w-52"
            value={scenarios.some(({ id }) => id === draft.baseline) ? draft.baseline : null}
            placeholder="Compare with…"
            options={[
              ...(draft.baseline ? [{ value: '', label: 'No comparison' }] : []),
              ...scenarios.map(({ id, name }) => ({ value: id, label: `vs. ${name}` })),
            ]}
            onValueChange={(id) => onChange({ baseline: id || null })}
          />
        )}
        {canEdit && <CommandButton command={save} variant="default" />}
        {canEdit && active && (
          <CommandMenu label="More for this scenario" size="icon" commands={commandsOf(active)} />
        )}
      </div>
      {naming === 'new' && (
        <ScenarioDialog
          title="Save scenario"
          name={active ? undefined : draft.activeScenarioName}
          onSave={scenario.save}
          onClose={() => setNaming(undefined)}
        />
      )}
      {naming === 'rename' && active && (
        <ScenarioDialog
          title="Rename scenario"
          name={active.name}
          description={active.description}
          onSave={(name, description) => scenario.rename(active, name, description)}
          onClose={() => setNaming(undefined)}
        />
      )}
    </Toolbar>
  )
}

const ScenarioName = ({ scenario }: { scenario: EquityScenario }) => (
  <span className="flex min-w-0 items-center gap-2">
    <span className="truncate">{scenario.name}</span>
    {scenario.is_pinned && (
      <Pin aria-label="Pinned" className="size-3 shrink-0 text-muted-foreground" />
    )}
  </span>
)
