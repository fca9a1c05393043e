import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import type { RecordLinkProps } from '#core/apps/RecordLink.tsx'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { rememberCompany } from '../frame/useChosenCompany.ts'

const companyOfPosting = (id: string) =>
  tableQuery({
    key: ['sharewick-posting-company', id],
    tables: ['sharewick_journal_postings'],
    read: async (signal) =>
      dataOf(
        await supabase
          .from('sharewick_journal_postings')
          .select('workspace_id, sharewick_company_id')
          .eq('id', id)
          .abortSignal(signal)
          .maybeSingle(),
      ),
  })

/** From the books to the postings of the company that an expense came from, for those who may see them. */
export default function ExpensePostingLink({ id, children }: RecordLinkProps) {
  const { data: posting } = useQuery(companyOfPosting(id))
  if (!posting) return children
  return (
    <Link
      to="/sharewick#view=integrations/fiscora"
      onClick={() => rememberCompany(posting.workspace_id, posting.sharewick_company_id)}
      className="text-primary hover:underline"
    >
      {children}
    </Link>
  )
}
