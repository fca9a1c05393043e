/*
 * Sums up the filled-in form before the contract is created. It changes nothing and offers no
 * inputs: the raw form values are turned into readable ones during render, and whatever was left
 * blank is dropped instead of shown as a gap. Type, facts, parties and tags each take their own
 * way from the form to the card.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Separator } from '#core/ui/Separator.tsx'
import { contractPriorities, contractTypes, kindOf } from '#lib/contracts/contracts.ts'
import { readTags } from '#lib/tagText.ts'
import { TypeIcon } from '../parts/TypeIcon.tsx'
import type { NewContractForm } from './contractForm.ts'
import { StepHeading } from './StepHeading.tsx'

export function ContractReviewStep({ data }: { data: NewContractForm }) {
  const { day, figure } = useNotation()
  // A type that is not among the known ones is described as the custom type, so the label and
  // description below always have something to read.
  const type = kindOf(contractTypes, data.contract_type) ?? contractTypes.custom
  // A party counts only if its name holds more than blanks, even when its email or company is
  // filled in. With two named parties and one without a name, the heading reads "Parties (2)".
  const parties = data.parties.filter(({ name }) => name.trim())
  const tags = readTags(data.tags)
  // In the rows with &&, an unfilled field passes through as it is, so neither day nor figure is
  // called on it, and the filter below takes the row out. The value is text, so an entered "0"
  // still counts as filled: "1200" in EUR becomes "EUR" and the formatted 1200. Auto-Renew is
  // always listed, as both its answers are words. An unknown priority shows its stored value.
  const facts: [label: string, value: string][] = [
    ['Priority', kindOf(contractPriorities, data.priority)?.label ?? data.priority],
    ['Department', data.department],
    ['Value', data.value && `${data.currency} ${figure(Number(data.value))}`],
    ['Effective', data.effective_date && day(data.effective_date)],
    ['Expires', data.expiration_date && day(data.expiration_date)],
    ['Last Day for Notice', data.renewal_notice_date && day(data.renewal_notice_date)],
    ['Auto-Renew', data.auto_renew ? 'Yes' : 'No'],
    ['Jurisdiction', data.jurisdiction],
    ['Governing Law', data.governing_law],
  ]
  // A title of nothing but blanks shows as "Untitled Contract". The description keeps the line
  // breaks it was typed with through whitespace-pre-wrap. For a party's role, replace with a plain
  // string changes only the first underscore, which is enough for names of two words.
  return (
    <>
      <StepHeading
        title="Review & Create"
        hint="Review the details before creating your contract."
      />
      <Card className="flex flex-col gap-4">
        <div className="flex gap-3">
          <TypeIcon type={data.contract_type} className="mt-0.5" />
          <div className="min-w-0">
            <p className="wrap-anywhere font-semibold">
              {data.title.trim() || 'Untitled Contract'}
            </p>
            <p className="text-muted-foreground text-xs">
              {type.label} · {type.description}
            </p>
            {data.description && (
              <p className="wrap-anywhere mt-2 whitespace-pre-wrap">{data.description}</p>
            )}
          </div>
        </div>
        <Separator />
        <dl className="grid grid-cols-2 gap-x-6 gap-y-2 max-sm:grid-cols-1">
          {facts
            .filter(([, value]) => value)
            .map(([label, value]) => (
              <div key={label} className="flex justify-between gap-3">
                <dt className="text-muted-foreground">{label}</dt>
                <dd className="wrap-anywhere text-right font-medium">{value}</dd>
              </div>
            ))}
        </dl>
        {parties.length > 0 && (
          <>
            <Separator />
            <div className="flex flex-col gap-1.5">
              <h4 className="font-medium text-muted-foreground text-xs uppercase tracking-wide">
                Parties ({parties.length})
              </h4>
              {parties.map(({ name, company, role }, i) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: two may have one name.
                <p key={i} className="flex items-center justify-between gap-3">
                  <span className="min-w-0 truncate">
                    <span className="font-medium">{name.trim()}</span>{' '}
                    {company && <span className="text-muted-foreground">({company})</span>}
                  </span>
                  <Badge>{role.replace('_', ' ')}</Badge>
                </p>
              ))}
            </div>
          </>
        )}
        {tags.length > 0 && (
          <>
            <Separator />
            <div className="flex flex-wrap gap-1.5">
              {tags.map((tag) => (
                <Badge key={tag}>{tag}</Badge>
              ))}
            </div>
          </>
        )}
      </Card>
    </>
  )
}
