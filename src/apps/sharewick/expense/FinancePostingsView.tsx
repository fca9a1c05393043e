import { BookUp } from 'lucide-react'
import { useState } from 'react'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { canReverse } from '#lib/grants/postings.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import { FinanceLink } from './FinanceLink.tsx'
import { useFinanceBooks } from './financeBooks.ts'
import { JournalPostingRow } from './JournalPostingRow.tsx'
import { type JournalPosting, postToBooks, useJournalPostings } from './journalPostings.ts'
import { ManualPostingForm } from './ManualPostingForm.tsx'
import { ReversePostingDialog } from './ReversePostingDialog.tsx'

const shownAtMost = 200

/** The expense on its way to the finance ledger. */
export default function FinancePostingsView() {
  const { company, companyId, canEdit, navigate } = useEquity()
  const { postings, query } = useJournalPostings(companyId)
  const { mayPost } = useFinanceBooks(company)
  const mayWrite = canEdit && mayPost
  const [reversing, setReversing] = useState<JournalPosting>()

  return (
    <>
      <FinanceLink />
      {canEdit && (
        <Section title="Queue a month" description="For an amount that was worked out elsewhere.">
          <ManualPostingForm known={postings} />
        </Section>
      )}
      <Section title="Postings">
        <QueryView
          query={query}
          failure="The postings could not be loaded."
          empty={
            <EmptyState
              icon={BookUp}
              title="Nothing queued yet"
              description="Queue a month’s expense from its schedule, and it will wait here for finance."
              actionLabel="Open expense"
              onAction={() => navigate('grants/expense')}
            />
          }
        >
          {(all) => (
            <ul className="divide-y rounded-lg border bg-card">
              {all.slice(0, shownAtMost).map((posting) => (
                <li key={posting.id}>
                  <JournalPostingRow
                    posting={posting}
                    onPost={mayWrite ? () => postToBooks([posting]) : undefined}
                    onReverse={
                      mayWrite && canReverse(posting, postings)
                        ? () => setReversing(posting)
                        : undefined
                    }
                  />
                </li>
              ))}
            </ul>
          )}
        </QueryView>
      </Section>
      {reversing && (
        <ReversePostingDialog posting={reversing} onClose={() => setReversing(undefined)} />
      )}
    </>
  )
}
