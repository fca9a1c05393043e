import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { writeNumber } from '#lib/numericText.ts'
import { capitalize, plural } from '#lib/text.ts'
import {
  applyCompanyReview,
  type CompanyDetails,
  type CompanyEnrichmentReview,
  companyFields,
  type EnrichmentAction,
  missingCompanyFields,
  reviewCompanyExtraction,
} from './companyReview.ts'
import { ScanButton } from './ScanButton.tsx'
import { useIdentityExtraction } from './useIdentityExtraction.ts'

interface CompanyEnrichmentProps {
  /** The form as typed. */
  form: CompanyDetails
  /** Takes the chosen values into the form, which saves them itself. */
  onApply: (values: Partial<CompanyDetails>) => void
}

/** Fills the company's details from its papers, field by field as people choose. */
export function CompanyEnrichment({ form, onApply }: CompanyEnrichmentProps) {
  const { isExtracting, extractFromFile, ACCEPT } = useIdentityExtraction()
  const [review, setReview] = useState<CompanyEnrichmentReview>()
  const missing = missingCompanyFields(form)

  const scan = async (file: File) => {
    const result = await extractFromFile(file)
    if (!result) return
    const found = reviewCompanyExtraction(result, form)
    if (!found) {
      toast.warning("Couldn't extract any company fields — try a clearer scan.")
      return
    }
    setReview(found)
    const count = Object.keys(found.values).length
    toast.success(`Extracted ${plural(count, 'field')} — review changes below.`)
  }

  const apply = (chosen: CompanyEnrichmentReview) => {
    const taken = applyCompanyReview(chosen, form)
    const count = Object.keys(taken).length
    onApply(taken)
    setReview(undefined)
    if (count === 0) toast.info('No fields applied — every row was set to Keep.')
    else toast.success(`Applied ${plural(count, 'field')} from the scan.`)
  }

  return (
    <>
      {missing.length > 0 && (
        <Notice
          title={`${plural(missing.length, 'field')} still blank`}
          actions={
            <ScanButton accept={ACCEPT} busy={isExtracting} onFile={scan}>
              Enrich from document
            </ScanButton>
          }
        >
          Missing: {missing.join(', ')}. Scan a CR or articles of incorporation to fill them in one
          click.
        </Notice>
      )}
      {review && (
        <Section
          title="What the document says"
          description={[
            review.docKind && capitalize(review.docKind.replaceAll('_', ' ')),
            review.confidence && `${review.confidence} confidence`,
          ]
            .filter(Boolean)
            .join(', ')}
          actions={
            <Button size="sm" onClick={() => apply(review)}>
              Apply
            </Button>
          }
        >
          <ReviewRows form={form} review={review} onChange={setReview} />
        </Section>
      )}
    </>
  )
}

interface ReviewRowsProps {
  form: CompanyDetails
  review: CompanyEnrichmentReview
  onChange: (review: CompanyEnrichmentReview) => void
}

function ReviewRows({ form, review, onChange }: ReviewRowsProps) {
  const { locale } = useNotation()
  return (
    <ul className="divide-y rounded-lg border bg-card">
      {companyFields.map(({ field, label }) => {
        const current = form[field].trim()
        const extracted = review.values[field]?.trim()
        const choices: { value: EnrichmentAction; label: string; offered: boolean }[] = [
          { value: 'keep', label: 'Keep current', offered: true },
          { value: 'fill_empty', label: 'Fill if empty', offered: !!extracted && !current },
          { value: 'replace', label: 'Replace', offered: !!extracted },
        ]
        return (
          <li key={field} className="flex items-center gap-3 px-4 py-2.5">
            <div className="min-w-0 flex-1">
              <p className="flex items-center gap-2 font-medium">
                {label}
                {extracted && current && extracted !== current && (
                  <Badge tone="warning">Differs</Badge>
                )}
              </p>
              <p className="break-words text-muted-foreground text-xs">
                Current: {writeNumber(current, locale) || 'empty'} · Extracted:{' '}
                {writeNumber(extracted ?? '', locale) || '—'}
              </p>
            </div>
            <Select
              aria-label={`What to do with ${label}`}
              className="w-36"
              disabled={!extracted}
              options={choices.filter(({ offered }) => offered)}
              value={review.actions[field]}
              onValueChange={(action) =>
                onChange({ ...review, actions: { ...review.actions, [field]: action } })
              }
            />
          </li>
        )
      })}
    </ul>
  )
}
