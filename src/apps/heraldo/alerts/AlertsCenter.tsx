/*
 * Shows a workspace's alerts beside the rules that raise them, and lets editors handle both. The
 * page loads two lists and passes each record to a card, which only draws it and calls back; the
 * writes are made by the page's handlers and by the dialog for new rules. Everyone sees the same
 * cards, but the controls for changes are drawn only with `canEdit`.
 */
import { BellRing, Check, Plus, Siren, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { optionsOf } from '#lib/optionsOf.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  type AlertNotification,
  type AlertRule,
  alertMetrics,
  alertNotifications,
  alertRules,
  markAlertRead,
  metricOf,
  severities,
  severityOf,
} from './alerts.ts'

/** What is watched, and what was found. */
export default function AlertsCenter() {
  // `workspaceId` can be missing, which is why the dialog below also waits for it: a rule can't be
  // added without one.
  const { workspaceId, canEdit } = useMarketing()
  const { query: alerts } = alertNotifications.useList(workspaceId)
  const { query: rules } = alertRules.useList(workspaceId)
  // The dialog is mounted only while this is true, so each opening begins with fresh fields and
  // nothing is left of an abandoned rule.
  const [isNew, setNew] = useState(false)
  return (
    <Page>
      <div className="grid grid-cols-1 items-start gap-6 lg:grid-cols-2">
        <Section title="Alerts" description="What a rule found in the mails of the last day.">
          <QueryView
            query={alerts}
            failure="The alerts could not be loaded."
            empty={
              <EmptyHint
                icon={BellRing}
                title="All quiet"
                hint="As soon as a rate crosses a line of yours, it stands here."
              />
            }
          >
            {(rows) => (
              <ul className="flex flex-col gap-3">
                {rows.map((alert) => (
                  <li key={alert.id}>
                    <AlertNotificationCard
                      alert={alert}
                      canEdit={canEdit}
                      onRead={() => markAlertRead(alert.id)}
                      onDismiss={() => alertNotifications.remove(alert.id)}
                    />
                  </li>
                ))}
              </ul>
            )}
          </QueryView>
        </Section>
        <Section
          title="Rules"
          description="Looked at every ten minutes."
          actions={
            canEdit && (
              <Button variant="outline" size="sm" onClick={() => setNew(true)}>
                <Plus aria-hidden /> New rule
              </Button>
            )
          }
        >
          <QueryView
            query={rules}
            failure="The rules could not be loaded."
            empty={
              <EmptyHint
                icon={Siren}
                title="Nothing is watched"
                hint="Many bounces or complaints cost your good name with mail providers. A rule tells you in time."
              />
            }
          >
            {(rows) => (
              <ul className="flex flex-col gap-3">
                {rows.map((rule) => (
                  <li key={rule.id}>
                    <AlertRuleCard
                      rule={rule}
                      canEdit={canEdit}
                      onToggle={(is_enabled) => alertRules.update({ id: rule.id, is_enabled })}
                      onDelete={async () => {
                        // Deleting a rule asks first and does nothing unless the answer is yes.
                        // Switching a rule on or off, marking an alert as read and dismissing it
                        // happen at once.
                        const question = { title: `Delete “${rule.name}”?`, confirmLabel: 'Delete' }
                        if (await confirm({ ...question, destructive: true }))
                          await alertRules.remove(rule.id)
                      }}
                    />
                  </li>
                ))}
              </ul>
            )}
          </QueryView>
        </Section>
      </div>
      {isNew && workspaceId && (
        <RuleDialog workspaceId={workspaceId} onClose={() => setNew(false)} />
      )}
    </Page>
  )
}

/**
 * The card keeps no state of its own. What `onRead` and `onDismiss` return is not used here, so
 * they have to deal with their own failures.
 */
interface AlertNotificationCardProps {
  alert: AlertNotification
  canEdit: boolean
  onRead: () => unknown
  onDismiss: () => unknown
}

/**
 * An unread alert stands out by a ring and a dot, with the word "Unread" for screen readers, as
 * the dot alone says nothing to them. "Mark read" is offered only while the alert is unread;
 * "Dismiss" stays for editors either way. The two figures are compared with null and not merely
 * tested for truth, so that a value of 0 still shows as "Current: 0%".
 */
export function AlertNotificationCard(props: AlertNotificationCardProps) {
  const { alert, canEdit, onRead, onDismiss } = props
  // The mark is hidden from screen readers, which get the severity from the label in the badge.
  const { label, tone, mark } = severityOf(alert.severity)
  return (
    <Card className={cn(!alert.is_read && 'ring-2 ring-ring/40')}>
      <div className="flex items-center gap-2">
        <span aria-hidden>{mark}</span>
        <p className="min-w-0 flex-1 truncate font-medium">{alert.title}</p>
        <Badge tone={tone}>{label}</Badge>
        {!alert.is_read && (
          <span className="size-2 rounded-full bg-primary">
            <span className="sr-only">Unread</span>
          </span>
        )}
        {canEdit && !alert.is_read && (
          <IconButton
            icon={Check}
            label="Mark read"
            variant="ghost"
            size="icon-sm"
            onClick={onRead}
          />
        )}
        {canEdit && (
          <IconButton icon={X} label="Dismiss" variant="ghost" size="icon-sm" onClick={onDismiss} />
        )}
      </div>
      <p className="mt-1">{alert.message}</p>
      <p className="mt-2 flex flex-wrap gap-x-3 text-muted-foreground text-xs">
        <span>{metricOf(alert.metric).label}</span>
        {alert.current_value !== null && <span>Current: {alert.current_value}%</span>}
        {alert.threshold_value !== null && <span>Threshold: {alert.threshold_value}%</span>}
        <span>{relativeTime(alert.created_at)}</span>
      </p>
    </Card>
  )
}

/**
 * As with the alert's card, the owner of the data acts: `onToggle` gets the wanted state, not the
 * present one, and `onDelete` is where a question to the user belongs.
 */
interface AlertRuleCardProps {
  rule: AlertRule
  canEdit: boolean
  onToggle: (isEnabled: boolean) => unknown
  onDelete: () => unknown
}

/**
 * The switch shows `rule.is_enabled` and holds no state, so it moves only when the changed rule
 * comes back in through the props. A rule that is off loses its background and gets an "Off"
 * badge, but its line of figures stays readable. The time of the last alert is left out for a rule
 * that has never been triggered.
 */
export function AlertRuleCard({ rule, canEdit, onToggle, onDelete }: AlertRuleCardProps) {
  // Renamed with a capital, because JSX takes a lower-case tag for an HTML element and not for a
  // component.
  const { label, icon: Icon } = metricOf(rule.metric)
  const severity = severityOf(rule.severity)
  return (
    <Card className={cn('flex items-center gap-3', !rule.is_enabled && 'bg-transparent')}>
      <Icon aria-hidden className="size-5 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="truncate font-medium">{rule.name}</span>
          <Badge tone={severity.tone}>{severity.label}</Badge>
          {!rule.is_enabled && <Badge tone="outline">Off</Badge>}
        </p>
        <p className="text-muted-foreground text-xs">
          {label} {rule.condition} {writeFigure(rule.threshold)}% · Cooldown:{' '}
          {rule.cooldown_minutes}min
          {rule.last_triggered_at && ` · Last: ${relativeTime(rule.last_triggered_at)}`}
        </p>
      </div>
      {canEdit && (
        <>
          <Switch
            aria-label={`${rule.name} is on`}
            checked={rule.is_enabled}
            onCheckedChange={(on) => void onToggle(on)}
          />
          <IconButton
            icon={Trash2}
            label={`Delete ${rule.name}`}
            variant="ghost"
            onClick={onDelete}
          />
        </>
      )}
    </Card>
  )
}

/**
 * Collects a new rule and adds it to the workspace. The fields start with a usable rule, a bounce
 * rate above 5 per cent as a warning with 60 minutes of rest, so that only the name has to be
 * typed. A name of nothing but spaces keeps the submit button out of use.
 */
function RuleDialog({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  const [name, setName] = useState('')
  const [metric, setMetric] = useState('bounce_rate')
  const [condition, setCondition] = useState('above')
  // Both numbers are kept as the text of their inputs, so that an emptied field can be told from a
  // typed 0.
  const [threshold, setThreshold] = useState('5')
  const [severity, setSeverity] = useState('warning')
  const [cooldown, setCooldown] = useState('60')
  const save = async () => {
    // `Number('')` is 0, which would pass as a valid line. The checks therefore look at the text
    // too: an empty threshold is a mistake, "0" is not, and "150" fails the upper limit.
    const [line, minutes] = [Number(threshold), Number(cooldown)]
    // The keys are the `name` values of the two fields below, so that a message can be matched to
    // its field. Renaming one side means renaming the other.
    const mistakes = {
      threshold: threshold && line <= 100 ? undefined : 'Between 0 and 100.',
      cooldown: cooldown ? undefined : 'A whole number of minutes.',
    }
    // Mistakes are returned rather than thrown, and nothing is stored. After a successful save the
    // result is undefined.
    if (mistakes.threshold || mistakes.cooldown) return mistakes
    // The name is stored without the spaces around it, and the numbers as numbers. A failure to
    // add is not caught here and rejects the promise that the dialog's `onSubmit` gets.
    await alertRules.add({
      workspace_id: workspaceId,
      name: name.trim(),
      metric,
      condition,
      threshold: line,
      severity,
      cooldown_minutes: minutes,
    })
  }
  return (
    <FormDialog
      title="New alert rule"
      submitLabel="Create"
      canSubmit={name.trim() !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Name" className="col-span-2">
        <Input value={name} onValueChange={setName} placeholder="Many readers leave" />
      </Field>
      <Field label="Watch the">
        <Select
          value={metric}
          onValueChange={setMetric}
          options={alertMetrics.map(({ value, label }) => ({ value, label }))}
        />
      </Field>
      <div className="grid grid-cols-2 gap-3">
        <Field label="When it is">
          <Select
            value={condition}
            onValueChange={setCondition}
            options={[
              { value: 'above', label: 'above' },
              { value: 'below', label: 'below' },
            ]}
          />
        </Field>
        <Field label="Per cent" name="threshold">
          <NumericInput step="0.1" value={threshold} onChange={setThreshold} />
        </Field>
      </div>
      <Field label="How serious">
        <Select value={severity} onValueChange={setSeverity} options={optionsOf(severities)} />
      </Field>
      <Field label="Not again for (minutes)" name="cooldown">
        <NumericInput step="1" value={cooldown} onChange={setCooldown} />
      </Field>
    </FormDialog>
  )
}
