/*
 * Looks up the opened record by its kind and id, and renders the panel that fits.
 */
import { DealPanel } from '../deals/DealPanel.tsx'
import { CompanyPanel } from '../network/CompanyPanel.tsx'
import { PersonPanel } from '../network/PersonPanel.tsx'
import { HoldingPanel } from '../portfolio/HoldingPanel.tsx'
import { useDealFlowState } from '../records/dealFlow.ts'

/** The record that lies open beside the view; nothing once it is deleted. */
export default function OpenedPanel() {
  const { opened, dealOf, companyOf, personOf, holdings } = useDealFlowState()
  if (!opened) return null
  const { kind, id } = opened
  // Each lookup runs only for its own kind, so an id is never sought in another kind's list. A
  // wrong kind gives false and a missing record a falsy value, and both render nothing.
  const deal = kind === 'deal' && dealOf(id)
  const company = kind === 'company' && companyOf(id)
  const person = kind === 'person' && personOf(id)
  const holding = kind === 'holding' && holdings.find((one) => one.id === id)
  // The id as key mounts a fresh panel for each record, so that state inside it doesn't carry over
  // from the one before.
  return (
    <>
      {deal && <DealPanel key={id} deal={deal} />}
      {company && <CompanyPanel key={id} company={company} />}
      {person && <PersonPanel key={id} person={person} />}
      {holding && <HoldingPanel key={id} holding={holding} />}
    </>
  )
}
