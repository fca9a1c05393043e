/*
 * Drafts a contract template from a description and a contract type, shows it as plain text, and
 * lets the reader copy it or keep it. Drafting goes through the ai object and changes only this
 * panel's state; nothing is stored until keep runs. Keeping turns the text into a document,
 * creates the template in the current workspace and opens it.
 */
import { Copy, FilePlus2 } from 'lucide-react'
import { useState } from 'react'
import type { Json } from '#core/data/client.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { Select } from '#core/ui/Select.tsx'
import { clauseBlocks } from '../clauses/clauseBlocks.ts'
import { usePactora } from '../parts/usePactora.ts'
import { createTemplate } from '../templates/templateActions.ts'
import { AskForm } from './AskForm.tsx'
import type { ContractAnswers } from './contractAi.ts'
import type { ContractAi } from './useContractAi.ts'

/**
 * The value goes to the model and is also stored as the contract_type of a kept template, so
 * changing one affects both.
 */
const types = [
  { value: 'nda', label: 'NDA' },
  { value: 'msa', label: 'MSA' },
  { value: 'sla', label: 'SLA' },
  { value: 'sow', label: 'Statement of Work' },
  { value: 'employment', label: 'Employment' },
  { value: 'licensing', label: 'Licensing' },
  { value: 'procurement', label: 'Procurement' },
]

export function TemplateGeneratorPanel({ ai }: { ai: ContractAi }) {
  const { workspaceId } = usePactora()
  const { open } = useFrame()
  const [contractType, setType] = useState('nda')
  const [result, setResult] = useState<ContractAnswers['generate_template']>()
  // The parameter is the answer without undefined, since the button that calls this is drawn only
  // when there is a result.
  const keep = async ({ name, description, content }: NonNullable<typeof result>) => {
    // A template belongs to a workspace, so without one nothing is created and nothing opens. The
    // check also narrows workspaceId to a plain value for the record below.
    if (!workspaceId) return
    // The record and the body are passed apart. The model's text becomes blocks through
    // clauseBlocks and is wrapped in a 'doc' node, because the body is a document and not a
    // string. The cast goes through unknown to satisfy the Json parameter and changes nothing at
    // run time. A kept template starts without a category.
    const made = await createTemplate(
      {
        workspace_id: workspaceId,
        name,
        description,
        contract_type: contractType,
        category_id: null,
      },
      { type: 'doc', content: clauseBlocks(content) } as unknown as Json,
    )
    // Has to wait for createTemplate, because the path is built from the id of the new record: an
    // id of 'abc' opens templates/abc.
    open(`templates/${made.id}`)
  }
  return (
    <div className="flex flex-col gap-4">
      <AskForm
        placeholder="Describe the contract template you need…"
        button="Generate Template"
        missing="Please describe the template"
        isBusy={ai.isAnalyzing}
        onAsk={async (description) => {
          const found = await ai.generateTemplate({ contractType, description })
          // A failed attempt leaves the previous draft in place, so it can still be copied or
          // kept.
          if (found) setResult(found)
        }}
      >
        <Select
          aria-label="Contract type"
          className="w-52"
          options={types}
          value={contractType}
          onValueChange={setType}
        />
      </AskForm>
      {result && (
        <section className="rounded-lg border p-3">
          <div className="flex flex-wrap items-center justify-between gap-2">
            <h3 className="font-medium">{result.name}</h3>
            <span className="flex gap-2">
              <Button
                variant="outline"
                size="sm"
                onClick={() => copyText(result.content, 'Template copied to clipboard')}
              >
                <Copy aria-hidden /> Copy
              </Button>
              <Button variant="outline" size="sm" onClick={() => keep(result)}>
                <FilePlus2 aria-hidden /> Keep as template
              </Button>
            </span>
          </div>
          <p className="text-muted-foreground">{result.description}</p>
          <pre className="mt-3 max-h-75 overflow-y-auto whitespace-pre-wrap border-t pt-3 font-mono text-xs">
            {result.content}
          </pre>
          <div className="mt-2 flex flex-wrap gap-1.5">
            {result.variables?.map((name) => (
              <Badge key={name} tone="outline">{`{{${name}}}`}</Badge>
            ))}
          </div>
        </section>
      )}
    </div>
  )
}
