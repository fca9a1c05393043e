import {
  Boxes,
  Cloud,
  Contact,
  LayoutGrid,
  MessageSquare,
  Plug,
  Webhook as WebhookIcon,
  Zap,
} from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { readObject, readText } from '#lib/read.ts'
import { type Integration, integrations } from '#lib/signing/integrations.ts'
import { plural } from '#lib/text.ts'
import { useInksealIntegrations } from './useInksealIntegrations.ts'

export const INTEGRATION_CATEGORIES = [
  { id: 'all', label: 'All', icon: LayoutGrid },
  { id: 'ecosystem', label: 'Ecosystem', icon: Boxes },
  { id: 'storage', label: 'Storage', icon: Cloud },
  { id: 'crm', label: 'CRM', icon: Contact },
  { id: 'communication', label: 'Communication', icon: MessageSquare },
  { id: 'automation', label: 'Automation', icon: Zap },
] as const

type Category = (typeof INTEGRATION_CATEGORIES)[number]['id']

/** Outside services that hear of agreements. */
export default function InksealIntegrations() {
  const { currentWorkspace } = useWorkspace()
  const { open } = useFrame()
  const { query, getState, connect, disconnect } = useInksealIntegrations(currentWorkspace?.id)
  const [category, setCategory] = useState<Category>('all')
  const [connecting, setConnecting] = useState<Integration>()
  if (!reaches(currentWorkspace?.role, 'admin')) {
    return <Notice>Only admins of the workspace connect outside services.</Notice>
  }
  const shown = integrations.filter((one) => category === 'all' || one.category === category)

  return (
    <>
      <SegmentedControl
        label="Kind of service"
        value={category}
        onValueChange={setCategory}
        options={INTEGRATION_CATEGORIES.map(({ id, label, icon: Icon }) => ({
          value: id,
          label: (
            <>
              <Icon aria-hidden /> {label}
            </>
          ),
        }))}
      />
      <QueryView
        query={query}
        failure="The integrations could not be loaded."
        isEmpty={() => shown.length === 0}
        empty={
          <EmptyHint
            icon={Plug}
            title="No service of this kind yet"
            hint="Any system that takes webhooks can be connected under Webhooks."
          />
        }
      >
        {() => (
          <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
            {shown.map((service) => {
              const state = getState(service.key)
              const isConnected = state?.is_connected ?? false
              return (
                <li key={service.key}>
                  <Card className="flex h-full flex-col gap-3">
                    <div className="flex items-center gap-2.5">
                      <span className="grid size-9 place-items-center rounded-md bg-accent font-semibold">
                        {service.name.charAt(0).toUpperCase()}
                      </span>
                      <span className="min-w-0 flex-1 truncate font-medium">{service.name}</span>
                      {isConnected && <Badge tone="success">Connected</Badge>}
                    </div>
                    <p className="flex-1 text-muted-foreground">{service.description}</p>
                    {isConnected && state?.last_sync_at && (
                      <p className="text-muted-foreground text-xs">
                        {plural(state.docs_synced, 'completed agreement')} · last told{' '}
                        {writeMoment(state.last_sync_at)}
                      </p>
                    )}
                    {isConnected ? (
                      <Button
                        variant="outline"
                        size="sm"
                        className="self-start"
                        onClick={() => disconnect(service.key)}
                      >
                        Disconnect
                      </Button>
                    ) : (
                      <Button
                        size="sm"
                        className="self-start"
                        onClick={() => setConnecting(service)}
                      >
                        Connect
                      </Button>
                    )}
                  </Card>
                </li>
              )
            })}
          </ul>
        )}
      </QueryView>
      <p className="flex items-center gap-2 text-muted-foreground">
        <WebhookIcon aria-hidden className="size-4" />
        Other systems are told by webhooks.
        <Button variant="link" onClick={() => open('webhooks')}>
          Open webhooks
        </Button>
      </p>
      {connecting && (
        <ConnectDialog
          service={connecting}
          known={readText(readObject(getState(connecting.key)?.config).url, '')}
          onConnect={(url) => connect(connecting.key, url)}
          onClose={() => setConnecting(undefined)}
        />
      )}
    </>
  )
}

interface ConnectDialogProps {
  service: Integration
  /** From an earlier time. */
  known: string
  onConnect: (url: string) => Promise<void>
  onClose: () => void
}

function ConnectDialog({ service, known, onConnect, onClose }: ConnectDialogProps) {
  const [url, setUrl] = useState(known)
  return (
    <FormDialog
      title={`Connect ${service.name}`}
      description="A first message is sent there to see that it arrives."
      submitLabel="Connect"
      size="sm"
      onSubmit={() => onConnect(url.trim())}
      onClose={onClose}
    >
      <Field label="Address" name="url" help={service.help}>
        <Input type="url" required value={url} onValueChange={setUrl} placeholder="https://" />
      </Field>
    </FormDialog>
  )
}
