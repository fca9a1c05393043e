/*
 * Shows one company next to the view, drawing its deals, people and activities out of the shared
 * lists by id. It also looks for a second company with the same key and then offers to show it or
 * to join the two. Changes start here but are carried out elsewhere: dialogs through `ask`,
 * removal and opening through the state, joining through `joinCompanies`.
 */
import { CalendarPlus, Handshake } from 'lucide-react'
import { useMemo } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { safeLink } from '#lib/richText/safeLink.ts'
import { ActivityTimeline } from '../activities/ActivityTimeline.tsx'
import { useDesk } from '../frame/desk.ts'
import { Facts } from '../parts/Facts.tsx'
import { OutcomeTag, StageTag } from '../parts/marks.tsx'
import { Millions } from '../parts/money.tsx'
import { OpenableList } from '../parts/OpenableList.tsx'
import { RecordPane } from '../parts/RecordPane.tsx'
import { TwinNotice } from '../parts/TwinNotice.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'
import type { FundCompany } from '../records/records.ts'
import { companyKeyOf } from '../records/sameRecord.ts'
import { joinCompanies } from './joinTwins.ts'

const addressOf = (text: string | undefined) =>
  text && safeLink(/^https?:/i.test(text) ? text : `https://${text}`)

/** A company beside the view, with its deals, its people and what happened there. */
export function CompanyPanel({ company }: { company: FundCompany }) {
  const state = useDealFlowState()
  const { deals, companies, people, activities, dealOf, personOf, open, removeCompany } = state
  const { ask } = useDesk()
  const { figure } = useNotation()
  const { id, name } = company
  // The company has to be left out by its id, or it would always find itself. Only the first match
  // is offered, so with three alike the notice names one at a time.
  const twin = useMemo(() => {
    const key = companyKeyOf(company)
    return companies.find((one) => one.id !== company.id && companyKeyOf(one) === key)
  }, [companies, company])
  const ownDeals = deals.filter(({ companyId }) => companyId === id)
  const ownPeople = people.filter(({ companyId }) => companyId === id)
  // Ids of deals and people share one set, since it is only asked whether an activity hangs on
  // either of them.
  const ids = new Set([...ownDeals, ...ownPeople].map((one) => one.id))
  // The deal or person an activity belongs to outweighs the company noted on it. Say it was logged
  // for company A with a deal that has since moved to B: it shows under B, because the deal is
  // there, and no longer under A. Once neither its deal nor its person can be found, the noted
  // company decides again, so the activity isn't lost from view.
  const happened = activities.filter(
    ({ companyId, dealId = '', personId = '' }) =>
      ids.has(dealId) ||
      ids.has(personId) ||
      // A deal or a person may belong to another company by now.
      (companyId === id && !dealOf(dealId) && !personOf(personId)),
  )
  // The label defaults to the address itself; LinkedIn passes "Profile" instead. If no link comes
  // out, the original text is shown and not the label, so the reader still sees what was entered.
  const link = (text: string | undefined, label = text) => {
    const address = addressOf(text)
    return address ? (
      <a
        href={address}
        target="_blank"
        rel="noopener noreferrer"
        className="underline underline-offset-2"
      >
        {label}
      </a>
    ) : (
      text
    )
  }
  // Facts are left undefined where there is nothing to tell. Headcount is tested against
  // undefined, so 0 is still shown, whereas a funding total of 0 counts as nothing raised.
  return (
    <RecordPane
      title={name}
      subtitle={`${company.sector} · ${company.stage}`}
      onEdit={() => ask({ kind: 'company', id })}
      onDelete={() => {
        // The panel is closed before the company is removed, so it isn't left open on a record
        // that is going away.
        open(undefined)
        removeCompany(id)
      }}
      actions={
        <>
          <Button size="sm" onClick={() => ask({ kind: 'deal', companyId: id })}>
            <Handshake aria-hidden /> Add deal
          </Button>
          <Button
            size="sm"
            variant="outline"
            onClick={() => ask({ kind: 'activity', companyId: id })}
          >
            <CalendarPlus aria-hidden /> Log
          </Button>
        </>
      }
    >
      {twin && (
        <TwinNotice
          name={twin.name}
          onShow={() => open({ kind: 'company', id: twin.id })}
          onJoin={() => joinCompanies(state, id, twin.id)}
        />
      )}
      {company.description && <p className="whitespace-pre-wrap">{company.description}</p>}
      <Facts
        facts={[
          ['Location', company.hq],
          ['Website', link(company.domain)],
          ['LinkedIn', link(company.linkedinUrl, 'Profile')],
          ['People', company.headcount !== undefined ? figure(company.headcount) : undefined],
          ['Founded', company.founded],
          [
            'Raised',
            company.fundingTotal > 0 ? (
              <Millions key="raised" amount={company.fundingTotal} />
            ) : undefined,
          ],
          ['Last round', company.lastRound],
          ['Tags', company.tags.join(', ')],
        ]}
      />
      <OpenableList
        title="Deals"
        none="No deal yet."
        items={ownDeals.map((deal) => ({
          id: deal.id,
          label: deal.title,
          aside:
            deal.outcome === 'active' ? (
              <StageTag stageId={deal.stageId} />
            ) : (
              <OutcomeTag deal={deal} />
            ),
          // This `open` property is the list item's handler; the `open` it calls is the one from
          // the state.
          open: () => open({ kind: 'deal', id: deal.id }),
        }))}
      />
      <OpenableList
        title="People"
        none="Nobody yet."
        items={ownPeople.map((person) => ({
          id: person.id,
          label: person.name,
          aside: person.title || person.roleType,
          open: () => open({ kind: 'person', id: person.id }),
        }))}
      />
      <section>
        <h3 className="font-medium">Activities</h3>
        <ActivityTimeline activities={happened} />
      </section>
    </RecordPane>
  )
}
