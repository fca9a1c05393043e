import { holdings } from '../portfolio/holdings.tsx'
import type { DealFlowState } from '../records/dealFlow.ts'
import { eventEntries } from '../records/entries.ts'
import { companies } from './companyRegister.tsx'
import { joinedFields } from './joinedFields.ts'

const aboutCompany = 'domain headcount founded hq funding_total last_round logo_url linkedin_url'
const aboutPerson = 'email phone title company_id company_name avatar_url'

/** Two partners noted the same company. All that hangs on the other one moves here, and it goes: one step to take back. */
export function joinCompanies(state: DealFlowState, id: string, otherId: string): void {
  const [stays, goes] = [state.companyRowOf(id), state.companyRowOf(otherId)]
  if (!stays || !goes) return
  const here = { company_id: id, company_name: stays.name }
  const isTheirs = ({ companyId }: { companyId?: string }) => companyId === otherId
  for (const deal of state.deals.filter(isTheirs)) state.changeDeal(deal.id, here)
  for (const person of state.people.filter(isTheirs)) state.changePerson(person.id, here)
  for (const holding of state.holdings.filter(isTheirs)) {
    // That of a deal follows it by itself, unless it had another company, or is deleted.
    const deal = state.dealOf(state.holdingRowOf(holding.id)?.deal_id ?? undefined)
    if (deal?.companyId !== otherId) {
      void holdings.records.update({ id: holding.id, ...here } as never)
    }
  }
  for (const event of state.events.filter(({ company_id }) => company_id === otherId)) {
    void eventEntries.update({ id: event.id, company_id: id } as never)
  }
  // The others belong to a deal or a person.
  for (const activity of state.activities.filter(isTheirs)) {
    if (!activity.dealId && !activity.personId) {
      state.changeActivity(activity.id, { company_id: id })
    }
  }
  const more = joinedFields(stays, goes, [...aboutCompany.split(' '), 'description', 'tags'])
  if (Object.keys(more).length > 0) void companies.records.update({ id, ...more } as never)
  state.removeCompany(otherId)
}

/** The same for somebody whom two partners noted. */
export function joinPeople(state: DealFlowState, id: string, otherId: string): void {
  const [stays, goes] = [state.personRowOf(id), state.personRowOf(otherId)]
  if (!stays || !goes) return
  for (const activity of state.activities.filter(({ personId }) => personId === otherId)) {
    state.changeActivity(activity.id, { person_id: id })
  }
  const more = joinedFields(stays, goes, [...aboutPerson.split(' '), 'notes', 'tags'])
  if (Object.keys(more).length > 0) state.changePerson(id, more)
  state.removePerson(otherId)
}
