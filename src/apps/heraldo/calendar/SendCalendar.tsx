import { CalendarX, ChevronLeft, ChevronRight, Plus, Trash, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { CommandItem } from '#core/ui/CommandControls.tsx'
import { cn } from '#core/ui/cn.ts'
import type { Command } from '#core/ui/commands.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu } from '#core/ui/Menu.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { campaigns, changeCampaign, startCampaign } from '../records/campaigns.ts'
import { withConflicts } from './plans.ts'

const plans = defineRecords({
  table: 'heraldo_scheduled_sends',
  key: 'heraldo-scheduled-sends',
  scope: 'workspace_id',
  order: [['scheduled_at', 'asc']],
  messages: { added: 'Send planned', updated: 'Plan changed', removed: 'Plan deleted' },
})
type Plan = Row<'heraldo_scheduled_sends'> & { conflict: string | null }

/** Monday of the week that lies so many weeks from this one. */
function weekFrom(offset: number): Date[] {
  const now = new Date()
  const monday = now.getDate() - ((now.getDay() + 6) % 7) + offset * 7
  return Array.from(
    { length: 7 },
    (_, i) => new Date(now.getFullYear(), now.getMonth(), monday + i),
  )
}

/** What goes out when, a week at a time, and what comes too close together. */
export default function SendCalendar() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const { query } = plans.useList(workspaceId)
  const [offset, setOffset] = useState(0)
  const [isAdding, setAdding] = useState(false)
  const week = weekFrom(offset)
  const today = new Date().toDateString()

  const commandsOf = (plan: Plan): Command[] => [
    {
      id: `plan.cancel.${plan.id}`,
      label: 'Cancel',
      icon: CalendarX,
      available: plan.status === 'scheduled',
      run: () =>
        plan.campaign_id
          ? changeCampaign(plan.campaign_id, 'cancel')
          : plans.update({ id: plan.id, status: 'cancelled' }),
    },
    {
      id: `plan.remove.${plan.id}`,
      label: 'Delete',
      icon: Trash,
      destructive: true,
      available: !plan.campaign_id || plan.status === 'cancelled',
      run: () => plans.remove(plan.id),
    },
  ]

  return (
    <>
      <Toolbar>
        <IconButton icon={ChevronLeft} label="Week before" onClick={() => setOffset(offset - 1)} />
        <IconButton icon={ChevronRight} label="Week after" onClick={() => setOffset(offset + 1)} />
        <Button variant="outline" disabled={offset === 0} onClick={() => setOffset(0)}>
          This week
        </Button>
        <span className="font-medium">
          {week[0]?.toLocaleDateString('en', { month: 'long', year: 'numeric' })}
        </span>
        {canEdit && (
          <Button className="ml-auto" onClick={() => setAdding(true)}>
            <Plus aria-hidden /> Plan a send
          </Button>
        )}
      </Toolbar>
      <QueryView query={query} failure="The calendar could not be loaded.">
        {(rows) => {
          const shown = withConflicts(rows)
          return (
            <div className="grid min-h-0 flex-1 grid-cols-[repeat(7,minmax(8rem,1fr))] gap-2 overflow-x-auto">
              {week.map((day) => {
                const own = shown.filter(
                  (plan) => new Date(plan.scheduled_at).toDateString() === day.toDateString(),
                )
                return (
                  <section
                    key={day.toISOString()}
                    aria-label={day.toDateString()}
                    className={cn(
                      'flex min-w-28 flex-col gap-2 rounded-lg border p-2',
                      day.toDateString() === today && 'bg-primary-tint',
                    )}
                  >
                    <h3 className="text-muted-foreground text-xs">
                      {day.toLocaleDateString('en-US', { weekday: 'short' })} {day.getDate()}
                    </h3>
                    {own.length === 0 && <p className="text-muted-foreground text-xs">No sends</p>}
                    {own.map((plan) => (
                      <div
                        key={plan.id}
                        title={plan.conflict ?? undefined}
                        className={cn(
                          'rounded-md border bg-card p-2 text-xs',
                          plan.conflict && 'border-warning',
                          plan.status === 'cancelled' && 'opacity-50',
                        )}
                      >
                        <div className="flex items-start justify-between gap-1">
                          <button
                            type="button"
                            disabled={!plan.campaign_id}
                            className="min-w-0 truncate text-left font-medium enabled:hover:underline"
                            onClick={() => open(`campaign/${plan.campaign_id}`)}
                          >
                            {plan.campaign_name}
                          </button>
                          {canEdit && (
                            <DropdownMenu
                              trigger={
                                <button
                                  type="button"
                                  aria-label={`Actions for ${plan.campaign_name}`}
                                >
                                  ⋯
                                </button>
                              }
                            >
                              {commandsOf(plan).map((command) => (
                                <CommandItem key={command.id} command={command} />
                              ))}
                            </DropdownMenu>
                          )}
                        </div>
                        <p className="text-muted-foreground">
                          {new Date(plan.scheduled_at).toLocaleTimeString('en-US', {
                            hour: 'numeric',
                            minute: '2-digit',
                          })}
                        </p>
                        {plan.conflict && (
                          <Badge tone="warning">
                            <TriangleAlert aria-hidden className="size-3" /> Conflict
                          </Badge>
                        )}
                      </div>
                    ))}
                  </section>
                )
              })}
            </div>
          )
        }}
      </QueryView>
      {isAdding && workspaceId && (
        <PlanDialog workspaceId={workspaceId} onClose={() => setAdding(false)} />
      )}
    </>
  )
}

function PlanDialog({ workspaceId, onClose }: { workspaceId: string; onClose: () => void }) {
  const drafts = campaigns.useList(workspaceId).rows.filter(({ status }) => status === 'draft')
  const [campaignId, setCampaignId] = useState('')
  const [name, setName] = useState('')
  const [time, setTime] = useState('')
  const save = async () => {
    const at = new Date(time)
    if (!(at.getTime() > Date.now())) return { time: 'Choose a time that lies ahead.' }
    // A campaign's own plan also sends it.
    if (campaignId) await startCampaign(campaignId, at)
    else {
      await plans.add({
        workspace_id: workspaceId,
        campaign_name: name.trim(),
        scheduled_at: at.toISOString(),
        timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
      })
    }
  }
  return (
    <FormDialog
      title="Plan a send"
      size="sm"
      submitLabel="Plan"
      canSubmit={Boolean((campaignId || name.trim()) && time)}
      onSubmit={save}
      onClose={onClose}
    >
      <Field label="Campaign">
        <Select
          value={campaignId}
          onValueChange={setCampaignId}
          options={[
            { value: '', label: 'Not written yet' },
            ...drafts.map((draft) => ({ value: draft.id, label: draft.name })),
          ]}
        />
      </Field>
      {!campaignId && (
        <Field label="Name">
          <Input value={name} onValueChange={setName} />
        </Field>
      )}
      <Field label="Day and time" name="time">
        <Input type="datetime-local" value={time} onValueChange={setTime} />
      </Field>
    </FormDialog>
  )
}
