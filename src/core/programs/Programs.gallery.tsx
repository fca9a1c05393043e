import { Specimen } from '#core/ui/gallery/Specimen.tsx'
import { ApiKeyPanel } from './ApiKeyPanel.tsx'
import { WebhookPanel } from './WebhookPanel.tsx'

const ready = <Data,>(data: Data) => ({ data, error: null, refetch: () => {} })
const done = async () => {}

export default function Programs() {
  return (
    <>
      <Specimen title="ApiKeyPanel: keys with which programs reach an app">
        <ApiKeyPanel
          keys={ready([
            {
              id: '1',
              name: 'Shop',
              shown: 'hrd_a1b2c3...',
              permissions: ['write'],
              expiresAt: null,
              lastUsedAt: '2027-01-01T09:00:00Z',
            },
            {
              id: '2',
              name: 'Old shop',
              shown: 'hrd_d4e5f6...',
              permissions: ['read'],
              isActive: false,
              expiresAt: null,
              lastUsedAt: null,
            },
          ])}
          permissions={[
            { value: 'read', label: 'Read' },
            { value: 'write', label: 'Write', tone: 'primary' },
          ]}
          usual={['read']}
          hint="A key lets another program read and write."
          onMake={async () => 'hrd_only-shown-once'}
          onRevoke={done}
          onRemove={done}
        />
      </Specimen>
      <Specimen title="WebhookPanel: addresses that hear of what happens">
        <WebhookPanel
          webhooks={ready([
            {
              id: '1',
              name: 'Shop',
              url: 'https://shop.example/hook',
              events: ['created'],
              isOn: true,
            },
          ])}
          events={[{ value: 'created', label: 'Rows added' }]}
          usual={['created']}
          title="Webhooks"
          hint="One tells another system at once."
          onMake={async () => 'whsec_only-shown-once'}
          onSwitch={done}
          onTest={done}
          onRemove={done}
        />
      </Specimen>
    </>
  )
}
