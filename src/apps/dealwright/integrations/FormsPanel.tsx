/*
 * Makes addresses to which website forms can send, and lists those that exist. Submitting creates
 * a key limited to the form permission and builds an address around it, which the notice then
 * shows alone and inside a ready form. The raw key is held here in the made state alone, so it is
 * gone once the panel is left.
 */
import { useState } from 'react'
import { ApiKeyList } from '#core/programs/ApiKeyList.tsx'
import { CopyField } from '#core/programs/CopyField.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Select } from '#core/ui/Select.tsx'
import { useCrm } from '../records/crm.ts'
import { sources } from '../records/pipelines.ts'
import { createKey, deleteKey, endpoints } from './apiKeys.ts'
import { SectionFrame } from './cards.tsx'
import { useListedKeys } from './useListedKeys.ts'

/** An address for the forms of a website. Its key can do nothing else, since every visitor can read it. */
export function FormsPanel() {
  const { workspaceId, pipelines } = useCrm()
  const { rows } = sources.useList(workspaceId)
  // Undefined until an address is made in this visit. The next one made takes its place in the
  // notice.
  const [made, setMade] = useState<string>()
  const [name, setName] = useState('')
  // Read once, when the panel mounts. Without pipelines it stays empty, and the key is then made
  // with no scopes.
  const [pipelineId, setPipelineId] = useState(pipelines[0]?.id ?? '')
  const [source, setSource] = useState('')
  const create = async () => {
    // Returning an object refuses the submission. Its key matches the name of the field that the
    // message belongs to, and a name of spaces counts as missing.
    if (!name.trim()) return { name: 'Which form is it for?' }
    // If this throws, the lines below don't run, so the typed name and an address shown earlier
    // both stay.
    const { rawKey } = await createKey(workspaceId, {
      name: name.trim(),
      permissions: ['form'],
      scopes: pipelineId ? [pipelineId] : [],
      rateLimitPerMin: 30,
    })
    // Spreading an empty source adds nothing, so the address then carries the key alone; with
    // source "s1" it ends in "&source=s1". URLSearchParams also encodes quotation marks, so
    // neither value can end the quoted action attribute of the form above.
    const query = new URLSearchParams({ key: rawKey, ...(source && { source }) })
    setMade(`${endpoints().inbound}?${query}`)
    // The pipeline and the source keep their values for the next address.
    setName('')
  }
  return (
    <SectionFrame
      title="Website forms"
      description="Each request becomes a contact and a deal in the first stage. Whoever made the address is told."
    >
      {made && (
        <Notice tone="success" title="Copy the address now, it won't be shown again.">
          <CopyField label="the address" value={made} />
          <p className="mt-3 mb-1">Or the whole form:</p>
          <CopyField
            label="the form"
            value={`<form method="post" action="${made}"><input name="name" placeholder="Name"><input name="email" type="email" required placeholder="E-mail"><input name="company" placeholder="Company"><textarea name="message"></textarea><button>Send</button></form>`}
          />
        </Notice>
      )}
      <Card>
        <Form onSubmit={create}>
          <div className="grid grid-cols-1 gap-3 sm:grid-cols-3">
            <Field label="New address" name="name">
              <Input placeholder="Contact page" value={name} onValueChange={setName} />
            </Field>
            <Field label="Deals go to">
              <Select
                value={pipelineId}
                onValueChange={setPipelineId}
                options={pipelines.map((each) => ({ value: each.id, label: each.name }))}
              />
            </Field>
            <Field label="Lead source">
              <Select
                value={source}
                onValueChange={setSource}
                options={[
                  { value: '', label: 'None' },
                  ...rows.map((each) => ({ value: each.id, label: each.name })),
                ]}
              />
            </Field>
          </div>
          <Button type="submit" className="self-start">
            Create address
          </Button>
        </Form>
      </Card>
      <p className="text-muted-foreground">
        A form may send <code>email</code> (needed), <code>name</code>, <code>phone</code>,{' '}
        <code>company</code>, <code>title</code>, <code>value</code>, <code>message</code> and{' '}
        <code>source</code>, as forms do or as JSON.
      </p>
      <ApiKeyList
        keys={useListedKeys(true)}
        empty="No addresses yet."
        users="The forms that send with it"
        onRevoke={deleteKey}
      />
    </SectionFrame>
  )
}
