/*
 * Shows three groups of checks: the built-in ones, the workspace's own expressions and the
 * stricter profile. The first and the last share the Rules component and report changes through
 * choose, while the own rules are changed through patternRules directly. Adding or editing an own
 * rule only sets the edited state, which decides whether PatternRuleDialog is mounted and what it
 * starts from. Without canEdit the switches are disabled and the commands unavailable.
 */
import { Pencil, Plus, Regex, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useVersalo } from '../parts/useVersalo.ts'
import { patternRules, type StoredRule, useQaRules } from '../records/qaRules.ts'
import { PatternRuleDialog } from './PatternRuleDialog.tsx'
import type { Severity } from './qaRules.ts'

/**
 * PatternRuleDialog imports this list while this module imports the dialog, so the two depend on
 * each other. That works because the dialog reads the list only when it renders, after both
 * modules have loaded; reading it at the top level there could fail.
 */
export const severityOptions: { value: Severity; label: string }[] = [
  { value: 'error', label: 'Error' },
  { value: 'warning', label: 'Warning' },
  { value: 'info', label: 'Info' },
]

/** Which checks hold in this workspace, and how much they count. */
export function RuleList() {
  const { workspaceId, canEdit } = useVersalo()
  // Built-in rules carry a label where Rules expects a name, hence the mapping below; profile
  // rules already have the right shape. The first argument of choose tells the two groups apart,
  // as 'rule' or 'profile'.
  const { query, rules, profile, choose } = useQaRules(workspaceId)
  // A second query with its own QueryView, so that a failure here replaces only the section of own
  // rules and leaves the other two usable.
  const own = patternRules.useList(workspaceId)
  // Undefined keeps the dialog closed, 'new' opens it blank, and a stored rule opens it filled.
  const [edited, setEdited] = useState<StoredRule | 'new'>()
  const add: Command = {
    id: 'versalo.rule.add',
    label: 'New rule',
    icon: Plus,
    available: canEdit,
    run: () => setEdited('new'),
  }
  // The dialog is mounted only while something is edited and the workspace is known. Closing sets
  // edited to undefined and unmounts it, which is what lets the next opening start from the chosen
  // rule: its fields are filled on mount, so swapping one rule for another without closing would
  // keep the old values.
  return (
    <QueryView query={query} failure="The rules could not be loaded.">
      {() => (
        <>
          <Section title="Checks" description="Every translation goes through these.">
            <Rules
              rules={rules.map(({ id, label, description, enabled, severity }) => ({
                id,
                name: label,
                description,
                enabled,
                severity,
              }))}
              disabled={!canEdit}
              onChoose={(id, choice) => choose('rule', id, choice)}
            />
          </Section>
          <Section
            title="Your own rules"
            description="Expressions that have to stand in a text, or mustn’t."
            actions={<CommandButton command={add} size="sm" />}
          >
            <QueryView
              query={own.query}
              failure="Your rules could not be loaded."
              empty={
                <EmptyHint
                  icon={Regex}
                  title="No rules of your own"
                  hint="Such as: prices end with “€”."
                />
              }
            >
              {(rows) => (
                <ul className="divide-y rounded-lg border bg-card">
                  {rows.map((rule) => (
                    <li key={rule.id} className="flex items-center gap-3 px-3 py-2">
                      <div className="min-w-0 flex-1">
                        <p className="truncate font-medium">{rule.name}</p>
                        <p className="truncate font-mono text-muted-foreground text-xs">
                          /{rule.pattern}/{rule.flags}
                        </p>
                      </div>
                      <Switch
                        aria-label={rule.name}
                        disabled={!canEdit}
                        checked={rule.enabled}
                        onCheckedChange={(enabled) => patternRules.update({ id: rule.id, enabled })}
                      />
                      <CommandMenu
                        label={`More about ${rule.name}`}
                        commands={[
                          {
                            id: `versalo.rule.edit.${rule.id}`,
                            label: 'Edit',
                            icon: Pencil,
                            available: canEdit,
                            // Hands over the whole row, not just its id, because the dialog fills
                            // its fields from it and passes it on to save.
                            run: () => setEdited(rule),
                          },
                          {
                            id: `versalo.rule.remove.${rule.id}`,
                            label: 'Delete',
                            icon: Trash2,
                            destructive: true,
                            available: canEdit,
                            run: () => patternRules.remove(rule.id),
                          },
                        ]}
                      />
                    </li>
                  ))}
                </ul>
              )}
            </QueryView>
          </Section>
          <Section
            title="Stricter checks"
            description="Simple ones that also speak up where the checks above leave room. Off until you want them."
          >
            <Rules
              rules={profile}
              disabled={!canEdit}
              onChoose={(id, choice) => choose('profile', id, choice)}
            />
          </Section>
          {edited && workspaceId && (
            <PatternRuleDialog
              workspaceId={workspaceId}
              rule={edited === 'new' ? undefined : edited}
              onClose={() => setEdited(undefined)}
            />
          )}
        </>
      )}
    </QueryView>
  )
}

interface RulesProps {
  rules: readonly {
    id: string
    name: string
    description: string
    enabled: boolean
    severity: Severity
  }[]
  disabled: boolean
  /**
   * Gets only the key that changed, so a new severity says nothing about enabled, and the other
   * way round.
   */
  onChoose: (id: string, choice: { enabled?: boolean; severity?: Severity }) => unknown
}

/**
 * Holds no state: what it shows comes from the props, and a change appears once the caller passes
 * new rules. The severity is locked while a rule is off, but still shown.
 */
const Rules = ({ rules, disabled, onChoose }: RulesProps) => (
  <Card className="divide-y p-0">
    {rules.map(({ id, name, description, enabled, severity }) => (
      <div key={id} className="flex flex-wrap items-center gap-x-3 gap-y-1 px-3 py-2">
        <div className="min-w-40 flex-1">
          <p className="font-medium">{name}</p>
          <p className="text-muted-foreground text-xs">{description}</p>
        </div>
        <Select
          size="sm"
          className="w-28"
          aria-label={`How bad: ${name}`}
          disabled={disabled || !enabled}
          options={severityOptions}
          value={severity}
          onValueChange={(next) => onChoose(id, { severity: next })}
        />
        <Switch
          aria-label={name}
          disabled={disabled}
          checked={enabled}
          onCheckedChange={(next) => onChoose(id, { enabled: next })}
        />
      </div>
    ))}
  </Card>
)
