/*
 * Lays out the first look at a contract: its description and AI summary, a card of facts, the
 * parties, and the files beside them. The facts are read straight from the contract given, and
 * only the owner's name is looked up. Parties and files load their own rows from the contract's
 * id, so the card doesn't wait for them. Nothing in the card can be edited here.
 */
import {
  BadgeDollarSign,
  Building,
  CalendarCheck,
  CalendarClock,
  CalendarX,
  Flag,
  Gauge,
  Landmark,
  RefreshCcw,
  Scale,
  Tags,
  UserRound,
} from 'lucide-react'
import { usePeople } from '#core/talk/usePeople.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { daysBetween } from '#lib/day.ts'
import { plural } from '#lib/text.ts'
import {
  ContractPriorityBadge,
  formatContractValue,
  RiskScoreBar,
  riskOf,
} from '../parts/looks.tsx'
import { ContractFiles } from './ContractFiles.tsx'
import { ContractParties } from './ContractParties.tsx'
import type { ContractTabProps } from './contractTabs.ts'
import { DetailInfoRow } from './DetailInfoRow.tsx'

/** What is known of a contract, who its parties are, and its files. */
export default function OverviewTab({ contract }: ContractTabProps) {
  // Formats days in the user's notation, so dates shouldn't be written out by hand below.
  const { day } = useNotation()
  // Gives a function that finds a person by id. The owner may be null, so it is only called
  // further down once there is an owner_id.
  const person = usePeople([contract.owner_id])
  // Dates may be missing, and a dash keeps the row in place. The text fields below do the same
  // with ??, which replaces null but would leave an empty string empty.
  const dayOr = (date: string | null) => (date ? day(date) : '—')
  // Only the fields tested or used in a condition are taken out here; the plain ones are read from
  // contract in place.
  const {
    description,
    auto_renew,
    renewal_terms,
    expiration_date,
    renewal_notice_date,
    tags,
    ai_summary,
  } = contract
  // The column widths answer to the container named "view", which ContractDetail puts around each
  // tab, not to the window. Outside such a container everything stays in one column. The distance
  // between notice and expiry is shown only when both days are known: a notice day 30 days before
  // the end counts as 30. Renewal terms are added only for a contract that renews by itself, so
  // terms on one that doesn't stay hidden. Tags take no row when there are none, unlike the other
  // facts.
  return (
    <div className="grid items-start gap-6 @4xl/view:grid-cols-[minmax(0,3fr)_minmax(0,2fr)]">
      <div className="flex min-w-0 flex-col gap-6">
        {(description || ai_summary) && (
          <div className="wrap-anywhere flex flex-col gap-2 whitespace-pre-wrap">
            {description && <p>{description}</p>}
            {ai_summary && <p className="text-muted-foreground">{ai_summary}</p>}
          </div>
        )}
        <Card>
          <dl className="grid grid-cols-1 gap-x-6 gap-y-4 @lg/view:grid-cols-2 @2xl/view:grid-cols-3">
            <DetailInfoRow icon={BadgeDollarSign} label="Value">
              {formatContractValue(contract.value, contract.currency)}
            </DetailInfoRow>
            <DetailInfoRow icon={CalendarCheck} label="Effective">
              {dayOr(contract.effective_date)}
            </DetailInfoRow>
            <DetailInfoRow icon={CalendarX} label="Expires">
              {dayOr(contract.expiration_date)}
            </DetailInfoRow>
            <DetailInfoRow icon={CalendarClock} label="Last day for notice">
              {dayOr(renewal_notice_date)}
              {renewal_notice_date && expiration_date && (
                <span className="text-muted-foreground">
                  {' · '}
                  {plural(daysBetween(renewal_notice_date, expiration_date), 'day')} before
                </span>
              )}
            </DetailInfoRow>
            <DetailInfoRow icon={RefreshCcw} label="Renewal">
              {auto_renew
                ? `By itself${renewal_terms ? `: ${renewal_terms}` : ''}`
                : 'Ends by itself'}
            </DetailInfoRow>
            <DetailInfoRow icon={CalendarCheck} label="Signed">
              {dayOr(contract.execution_date)}
            </DetailInfoRow>
            <DetailInfoRow icon={UserRound} label="Owner">
              {contract.owner_id ? person(contract.owner_id).name : '—'}
            </DetailInfoRow>
            <DetailInfoRow icon={Building} label="Department">
              {contract.department ?? '—'}
            </DetailInfoRow>
            <DetailInfoRow icon={Flag} label="Priority">
              <ContractPriorityBadge priority={contract.priority} />
            </DetailInfoRow>
            <DetailInfoRow icon={Landmark} label="Jurisdiction">
              {contract.jurisdiction ?? '—'}
            </DetailInfoRow>
            <DetailInfoRow icon={Scale} label="Governing law">
              {contract.governing_law ?? '—'}
            </DetailInfoRow>
            <DetailInfoRow icon={Gauge} label="Risk">
              <RiskScoreBar score={riskOf(contract)} />
            </DetailInfoRow>
            {tags.length > 0 && (
              <DetailInfoRow icon={Tags} label="Tags">
                <span className="flex flex-wrap gap-1">
                  {tags.map((tag) => (
                    <Badge key={tag}>{tag}</Badge>
                  ))}
                </span>
              </DetailInfoRow>
            )}
          </dl>
        </Card>
        <ContractParties contract={contract} />
      </div>
      <Section title="Files">
        <ContractFiles contract={contract} />
      </Section>
    </div>
  )
}
