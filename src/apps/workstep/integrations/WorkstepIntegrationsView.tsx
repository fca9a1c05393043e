/*
 * Shows what Workstep connects with: other apps of the suite first, then webhooks. Apps appear
 * only if the suite has them, and the webhooks only to those who can manage the workspace; others
 * read who may. Webhooks holds the list, its changes and the two dialogs, and passes the handlers
 * down to the rows. Creating a webhook is left to WebhookDialog, which writes through the same
 * webhookRecords that the list is read from.
 */
import { NotebookText, Plus, Webhook as WebhookIcon } from 'lucide-react'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { suiteApps } from '#core/apps/suiteApps.ts'
import { WebhookGuide } from '#core/programs/WebhookGuide.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'
import { WebhookDeliveryLogDialog } from './WebhookDeliveryLogDialog.tsx'
import { WebhookDialog } from './WebhookDialog.tsx'
import { WebhookRow } from './WebhookRow.tsx'
import { type WorkstepWebhook, webhookRecords } from './webhooks.ts'

/** What truly connects with tasks. Each works by itself, so there is nothing to switch on. */
const integrations = [
  {
    app: 'jotwell',
    name: 'Jotwell',
    icon: NotebookText,
    description: 'The assistant of your notes proposes action items, and adds them to a project.',
    features: ['Action items', 'Owner and due hint'],
  },
]

export default function WorkstepIntegrationsView() {
  const { canManage } = useWorkstepApp()
  const navigate = useNavigate()
  // Filters and maps in one pass: an app that is found gives a list of one with its route added,
  // one that is not gives an empty list and vanishes. If the suite has no "jotwell", present is
  // empty and the section for apps is left out, heading and all.
  const present = integrations.flatMap((integration) => {
    const app = suiteApps().find(({ id }) => id === integration.app)
    return app ? [{ ...integration, route: app.route }] : []
  })
  // The webhooks are a component of their own so that their query is not started for a reader who
  // can't manage them; a hook can't be called under a condition within one component.
  return (
    <div className="flex max-w-4xl flex-col gap-6">
      {present.length > 0 && (
        <Section title="Apps">
          <div className="grid grid-cols-1 gap-3 sm:grid-cols-2">
            {present.map(({ app, name, icon: Icon, description, features, route }) => (
              <article key={app} className="flex flex-col gap-2 rounded-lg border bg-card p-4">
                <h3 className="flex items-center gap-2 font-medium">
                  <Icon aria-hidden className="size-4 text-muted-foreground" /> {name}
                </h3>
                <p className="line-clamp-2 text-muted-foreground">{description}</p>
                <p className="flex gap-1.5">
                  {features.map((feature) => (
                    <span key={feature} className="rounded-full border px-2 text-xs leading-5">
                      {feature}
                    </span>
                  ))}
                </p>
                <Button
                  size="sm"
                  variant="outline"
                  className="self-start"
                  onClick={() => navigate(route)}
                >
                  Open App
                </Button>
              </article>
            ))}
          </div>
        </Section>
      )}
      {canManage ? (
        <Webhooks />
      ) : (
        <Notice title="Webhooks">
          Admins of the workspace connect projects with other programs.
        </Notice>
      )}
    </div>
  )
}

function Webhooks() {
  const { workspaceId } = useWorkstepApp()
  const { query } = webhookRecords.useList(workspaceId)
  // Also mounts the dialog, so each opening begins with empty fields.
  const [isAdding, setAdding] = useState(false)
  // Holds the webhook as it was when its log was opened, and undefined while no log is shown.
  // Later changes to the row don't reach it, which matters little as the dialog uses its id, name
  // and direction.
  const [viewed, setViewed] = useState<WorkstepWebhook>()
  // webhookRecords has messages for adding and removing but none for updates, so this one is given
  // here. It comes after the await: an update that rejects is not announced as done.
  const toggle = async (id: string, is_active: boolean) => {
    await webhookRecords.update({ id, is_active })
    toast.success(is_active ? 'Webhook activated' : 'Webhook paused')
  }
  // The row is removed only after a yes; otherwise nothing is called. The message on success comes
  // from webhookRecords, so there is no toast here.
  const remove = async (id: string) => {
    const isSure = await confirm({
      title: 'Delete this webhook?',
      description: 'Its address stops working, and its log goes with it.',
      confirmLabel: 'Delete',
      destructive: true,
    })
    if (isSure) await webhookRecords.remove(id)
  }
  // The dialogs stand outside QueryView, so a webhook can be added while the list is still empty
  // or could not be loaded.
  return (
    <Section
      title="Webhooks"
      actions={
        <Button size="sm" onClick={() => setAdding(true)}>
          <Plus aria-hidden /> New webhook
        </Button>
      }
    >
      <QueryView
        query={query}
        failure="The webhooks could not be loaded."
        empty={
          <EmptyState
            icon={WebhookIcon}
            title="No webhooks yet"
            description="Other programs add tasks through an address of their own, or are told when something happens to one."
          />
        }
      >
        {(webhooks) => (
          <ul className="rounded-lg border bg-card">
            {webhooks.map((webhook) => (
              <WebhookRow
                key={webhook.id}
                webhook={webhook}
                onToggle={toggle}
                onDelete={remove}
                onView={setViewed}
              />
            ))}
          </ul>
        )}
      </QueryView>
      <WebhookGuide />
      {isAdding && <WebhookDialog onClose={() => setAdding(false)} />}
      {viewed && <WebhookDeliveryLogDialog webhook={viewed} onClose={() => setViewed(undefined)} />}
    </Section>
  )
}
