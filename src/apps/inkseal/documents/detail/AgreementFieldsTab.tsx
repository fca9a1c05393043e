import { PenLine, TextCursorInput } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { fieldTypeLabel, isFilled, isSignedByHand } from '#lib/signing/fieldTypes.ts'
import { FIELD_TYPE_CATALOGUE, isFieldType } from '../../editor/fieldCatalogue.ts'
import { type SigningField, useAgreementFields } from '../../records/fields.ts'
import type { TabProps } from './AgreementTabContent.tsx'

/** What the signer has put in place of what the sender had filled in, in words. */
function changeOf(field: SigningField): string | undefined {
  const { field_type, default_value: before, value, filled_at } = field
  const isTyped = !isSignedByHand(field_type) && field_type !== 'date_signed'
  if (!isTyped || !filled_at || !isFilled(before) || before === value) return undefined
  return `“${before}” to “${value ?? ''}”`
}

type AgreementFieldsTabProps = Pick<TabProps, 'agreement' | 'signers' | 'onEditFields'>

/** What recipients fill in, and the way to where it is placed. */
export function AgreementFieldsTab({
  agreement: { id },
  signers,
  onEditFields,
}: AgreementFieldsTabProps) {
  const { fields, query } = useAgreementFields(id)
  const nameOf = new Map(signers.map((signer) => [signer.id, signer.name]))
  return (
    <div className="flex flex-col gap-4">
      <header>
        <h3 className="flex items-center gap-2 font-semibold text-base">
          Placed fields {fields.length > 0 && <Badge>{fields.length}</Badge>}
        </h3>
        <p className="text-muted-foreground">Fields recipients complete on this agreement.</p>
      </header>
      <QueryView
        query={query}
        failure="The fields could not be loaded."
        empty={
          <EmptyState
            icon={TextCursorInput}
            title="No fields placed yet"
            description="Open the Field Editor to drag and drop fields onto the document."
            actionLabel={onEditFields && 'Open Field Editor'}
            onAction={() => onEditFields?.(id)}
          />
        }
      >
        {() => (
          <>
            <ul className="divide-y rounded-lg border bg-card">
              {fields.map((field) => {
                const { id, label, field_type, page_number, signer_id, required } = field
                const changed = changeOf(field)
                return (
                  <li key={id} className="flex min-h-12 items-center gap-3 px-4 py-2">
                    <div className="min-w-0 flex-1">
                      <p className="truncate font-medium">{label || fieldTypeLabel(field_type)}</p>
                      <p className="truncate text-muted-foreground text-xs">
                        Page {page_number}
                        {nameOf.has(signer_id ?? '') && ` · ${nameOf.get(signer_id ?? '')}`}
                        {required && ' · Required'}
                      </p>
                      {changed && (
                        <p className="break-words text-warning text-xs">
                          The signer changed this from {changed}
                        </p>
                      )}
                    </div>
                    <Badge>
                      {isFieldType(field_type)
                        ? FIELD_TYPE_CATALOGUE[field_type].category
                        : 'field'}
                    </Badge>
                  </li>
                )
              })}
            </ul>
            {onEditFields && (
              <Button variant="outline" className="border-dashed" onClick={() => onEditFields(id)}>
                <PenLine aria-hidden /> Edit Fields
              </Button>
            )}
          </>
        )}
      </QueryView>
    </div>
  )
}
