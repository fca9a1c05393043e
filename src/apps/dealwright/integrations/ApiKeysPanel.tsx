/*
 * Lets people make API keys and revoke them. The shared ApiKeyPanel runs the form and the list,
 * while the pipeline and the rate limit are held in state here and passed in as extra choices. On
 * making a key, onMake merges both sets of answers into one createKey call and hands the raw key
 * back without keeping it.
 */
import { useState } from 'react'
import { ApiKeyPanel } from '#core/programs/ApiKeyPanel.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Field } from '#core/ui/Field.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { apiActionReference } from '#lib/deals/apiActions.ts'
import { useCrm } from '../records/crm.ts'
import { createKey, deleteKey } from './apiKeys.ts'
import { SectionFrame } from './cards.tsx'
import { useListedKeys } from './useListedKeys.ts'

/**
 * Serves both as the permissions on offer and as the usual ones, so an action added to the
 * reference turns up here by itself.
 */
const actions = apiActionReference.map(({ action }) => action)

/** Keys with which programs reach the CRM. Each is shown in full once. */
export function ApiKeysPanel() {
  const { workspaceId, pipelines } = useCrm()
  const keys = useListedKeys(false)
  // An empty value stands for all pipelines and is sent as an empty list of scopes.
  const [pipelineId, setPipelineId] = useState('')
  // Stays text while it is edited and becomes a whole number when the key is made: "60.9" is sent
  // as 60.
  const [limit, setLimit] = useState('60')
  return (
    <SectionFrame
      title="API keys"
      description="A program sends its key with each request. Deals that it adds belong to whoever made the key."
    >
      <Card>
        <ApiKeyPanel
          keys={keys}
          permissions={actions.map((action) => ({ value: action, label: action }))}
          usual={actions}
          choices={
            <>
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
            </>
          }
          hint="A key lets another program work on deals."
          onMake={async (asked) => {
            // The panel's answers are spread first, so the scopes and the limit set here win over
            // fields of the same name.
            const { rawKey } = await createKey(workspaceId, {
              ...asked,
              scopes: pipelineId ? [pipelineId] : [],
              rateLimitPerMin: Math.floor(Number(limit)),
            })
            return rawKey
          }}
          onRevoke={deleteKey}
        />
      </Card>
    </SectionFrame>
  )
}
