import { KeyRound } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { type ApiAction, apiActionReference } from '#lib/deals/apiActions.ts'
import { useCrm } from '../records/crm.ts'
import { createKey } from './apiKeys.ts'
import { CopyText } from './CopyText.tsx'
import { SectionFrame } from './cards.tsx'
import { KeyList } from './KeyList.tsx'

const lives = [
  { value: '0', label: 'Never expires' },
  { value: '30', label: '30 days' },
  { value: '90', label: '90 days' },
  { value: '365', label: 'A year' },
]
const all = apiActionReference.map(({ action }) => action)

/** Keys with which programs reach the CRM. Each is shown in full once. */
export function ApiKeysPanel() {
  const { workspaceId, pipelines } = useCrm()
  const [made, setMade] = useState<string>()
  const [name, setName] = useState('')
  const [permissions, setPermissions] = useState<ApiAction[]>(all)
  const [pipelineId, setPipelineId] = useState('')
  const [limit, setLimit] = useState('60')
  const [days, setDays] = useState('0')

  const create = async () => {
    if (!name.trim()) return { name: 'Say what the key is for.' }
    if (permissions.length === 0) throw new Error('Choose what the key may do.')
    const { rawKey } = await createKey(workspaceId, {
      name: name.trim(),
      permissions,
      scopes: pipelineId ? [pipelineId] : [],
      rateLimitPerMin: Math.floor(Number(limit)),
      expiresInDays: Number(days),
    })
    setMade(rawKey)
    setName('')
  }
  return (
    <SectionFrame
      title="API keys"
      description="A program sends its key with each request. Deals that it adds belong to whoever made the key."
    >
      {made && (
        <Notice tone="success" title="Copy the key now, it won't be shown again.">
          <CopyText label="the key" value={made} />
        </Notice>
      )}
      <Card>
        <Form onSubmit={create}>
          <div className="grid gap-3 sm:grid-cols-2">
            <Field label="New key" name="name">
              <Input placeholder="What it is for" value={name} onValueChange={setName} />
            </Field>
            <Field label="Reaches">
              <Select
                value={pipelineId}
                onValueChange={setPipelineId}
                options={[
                  { value: '', label: 'All pipelines' },
                  ...pipelines.map((each) => ({ value: each.id, label: each.name })),
                ]}
              />
            </Field>
            <Field label="Requests a minute">
              <NumericInput value={limit} onChange={setLimit} />
            </Field>
            <Field label="Expires">
              <Select value={days} onValueChange={setDays} options={lives} />
            </Field>
          </div>
          <fieldset className="flex flex-wrap gap-x-5 gap-y-2">
            <legend className="mb-1.5">It may</legend>
            {apiActionReference.map(({ action }) => (
              <Checkbox
                key={action}
                label={<code className="font-mono text-xs">{action}</code>}
                checked={permissions.includes(action)}
                onCheckedChange={(on) =>
                  setPermissions(
                    on ? [...permissions, action] : permissions.filter((each) => each !== action),
                  )
                }
              />
            ))}
          </fieldset>
          <Button type="submit" className="self-start">
            <KeyRound aria-hidden />
            Create key
          </Button>
        </Form>
      </Card>
      <KeyList isForm={false} empty="No keys yet. A key lets another program work on deals." />
    </SectionFrame>
  )
}
