import { useEffect, useMemo, useRef, useState } from 'react'
import { Notice } from '#core/ui/Notice.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { textAttribute } from '#lib/richText/document.ts'
import { walkDoc } from '#lib/richText/walkDoc.ts'
import type { FieldValue, VariableRegistry } from '#lib/templates/variable.ts'
import { variableType } from '#lib/templates/variable.ts'
import { ClauseOptionsPanel } from '../form/ClauseOptionsPanel.tsx'
import { usedKeys, withTotal } from '../form/draftFields.ts'
import { RecordPickers } from '../form/RecordPickers.tsx'
import type { useAutofill } from '../form/useAutofill.ts'
import { VariableFieldsForm } from '../form/VariableFieldsForm.tsx'
import { findTemplate } from '../store/templateList.ts'
import type { OptionSelection, StudioDraft } from '../template.ts'

interface DraftPanelProps {
  draft: StudioDraft
  registry: VariableRegistry
  records: ReturnType<typeof useAutofill>
  notice?: string
  currency: string
  canEdit: boolean
  change: (next: (draft: StudioDraft) => StudioDraft) => void
  onPick: Parameters<typeof RecordPickers>[0]['onPick']
  onChooseClauses: (selection: OptionSelection) => void
}

/** Beside the text: whom and what it is about, its fields, and the clauses that it has. */
export function DraftPanel({
  draft,
  registry,
  records,
  notice,
  currency,
  canEdit,
  change,
  onPick,
  onChooseClauses,
}: DraftPanelProps) {
  const [part, setPart] = useState<'fields' | 'clauses'>('fields')
  // Whom it is about comes first; the template that was pressed is gone from the screen.
  const form = useRef<HTMLFieldSetElement>(null)
  useEffect(() => {
    form.current?.querySelector<HTMLElement>(':is(button, input):enabled')?.focus()
  }, [])
  const { options = [] } = findTemplate(draft.templateKey, []) ?? {}
  const keys = useMemo(() => usedKeys(draft), [draft])
  const labels = useMemo(() => labelsIn(draft), [draft])

  const fill = (key: string, value: FieldValue) =>
    change((latest) => {
      const machineFilledKeys = latest.machineFilledKeys?.filter((filled) => filled !== key)
      const context = { ...latest.context, [key]: value }
      const next = { ...latest, context, machineFilledKeys }
      return key === 'purchase_amount' ? next : withTotal(next, keys)
    })

  return (
    <aside className="flex w-80 shrink-0 flex-col border-l">
      {options.length > 0 && (
        <div className="shrink-0 border-b p-3">
          <SegmentedControl
            label="Details"
            options={[
              { value: 'fields', label: 'Fields' },
              { value: 'clauses', label: 'Clauses' },
            ]}
            value={part}
            onValueChange={setPart}
          />
        </div>
      )}
      <fieldset
        ref={form}
        disabled={!canEdit}
        className="flex min-h-0 min-w-0 flex-1 flex-col gap-5 overflow-y-auto p-4 disabled:opacity-70"
      >
        {part === 'clauses' && options.length > 0 ? (
          <ClauseOptionsPanel
            options={options}
            selection={draft.optionSelection ?? {}}
            onChange={onChooseClauses}
            disabled={!canEdit}
          />
        ) : (
          <>
            <RecordPickers draft={draft} records={records} onPick={onPick} />
            {notice && <Notice>{notice}</Notice>}
            <VariableFieldsForm
              compact
              keys={keys}
              registry={registry}
              values={draft.context}
              onChange={fill}
              requiredKeys={draft.requiredKeys}
              currency={currency}
              onCurrencyChange={(code) => change((latest) => ({ ...latest, currency: code }))}
              labels={labels}
              machineFilledKeys={draft.machineFilledKeys}
            />
          </>
        )}
      </fieldset>
    </aside>
  )
}

/** What a draft calls its fields: an investor is a holder in one agreement, a purchaser in another. */
function labelsIn({ body, signatureParties }: StudioDraft): Record<string, string> {
  const labels: Record<string, string> = {}
  walkDoc(body, (node) => {
    const key = node.type === variableType && textAttribute(node, 'key')
    const label = textAttribute(node, 'label')
    if (key && label) labels[key] ??= label
  })
  for (const { role, signerKey, titleKey } of signatureParties) {
    if (!signerKey) continue
    labels[signerKey] = `${role} Signer`
    if (titleKey) labels[titleKey] = `${role} Signer Title`
  }
  return labels
}
