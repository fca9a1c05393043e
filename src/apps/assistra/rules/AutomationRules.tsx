import { Pencil, Trash2, Workflow } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { counted } from '#lib/text.ts'
import { confirmDelete } from '../parts/confirmDelete.ts'
import { useHelpdesk } from '../records/desk.ts'
import { useAutomationRules } from '../records/rules.ts'
import { MacroActionLabel } from '../tickets/MacroActionLabel.tsx'
import { AutomationRuleDialog } from './AutomationRuleDialog.tsx'
import { RuleCards } from './RuleCards.tsx'
import { triggerEvents } from './triggers.ts'

type Rule = ReturnType<typeof useAutomationRules>['rules'][number]

/** What the helpdesk does by itself when something happens. */
export default function AutomationRules() {
  const { canManage } = useHelpdesk()
  const { rules, query, toggleRule, deleteRule } = useAutomationRules()
  const [edited, setEdited] = useState<Rule | 'new'>()
  return (
    <>
      <RuleCards
        id="automation"
        icon={Workflow}
        hint="When something happens to a ticket, the helpdesk acts by itself, also at night."
        rules={rules}
        query={query}
        canManage={canManage}
        onAdd={() => setEdited('new')}
        renderRule={(rule) => (
          <Card className="flex items-center gap-4">
            <div
              className={cn(
                'flex min-w-0 flex-1 flex-col gap-1.5',
                !rule.is_enabled && 'opacity-60',
              )}
            >
              <p className="flex flex-wrap items-center gap-2">
                <span className="wrap-anywhere font-medium">{rule.name}</span>
                {!rule.is_enabled && <Badge>Disabled</Badge>}
              </p>
              {rule.description && <p className="text-muted-foreground">{rule.description}</p>}
              <p className="flex flex-wrap items-center gap-x-3 gap-y-1 text-xs">
                <span>
                  {triggerEvents[rule.trigger_event] ?? rule.trigger_event}
                  {rule.conditions.length > 0 &&
                    `, ${counted(rule.conditions.length, 'condition')}`}
                </span>
                {rule.actions.map((action, i) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: the actions keep their order.
                  <MacroActionLabel key={i} action={action} />
                ))}
              </p>
            </div>
            {canManage && (
              <>
                <Switch
                  aria-label={`${rule.name} is enabled`}
                  checked={rule.is_enabled}
                  onCheckedChange={(enabled) => void toggleRule({ id: rule.id, enabled })}
                />
                <IconButton
                  icon={Pencil}
                  label={`Edit ${rule.name}`}
                  variant="ghost"
                  onClick={() => setEdited(rule)}
                />
                <IconButton
                  icon={Trash2}
                  label={`Delete ${rule.name}`}
                  variant="ghost"
                  onClick={async () => {
                    const agreed = await confirmDelete(rule.name)
                    if (agreed) await deleteRule(rule.id)
                  }}
                />
              </>
            )}
          </Card>
        )}
      />
      {edited && (
        <AutomationRuleDialog
          rule={edited === 'new' ? undefined : edited}
          onClose={() => setEdited(undefined)}
        />
      )}
    </>
  )
}
