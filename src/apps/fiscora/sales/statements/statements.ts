import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase, callFunction } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import type { Day } from '#lib/day.ts'
import { readText } from '#lib/read.ts'
import { buildStatementPaper, readStatementSource } from '#lib/trade/papers/buildStatementPaper.ts'
import { inlineLogo } from '../../trade/papers/inlineLogo.ts'
import { writeTradePaper } from '../../trade/papers/tradePapers.ts'

const readStatements = async (companyId: string, signal: AbortSignal) =>
  dataOf(
    await supabase
      .from('ledgra_customer_statements')
      .select('*, contact:ledgra_contacts (display_name, name, email)')
      .eq('company_id', companyId)
      .order('created_at', { ascending: false })
      .order('id')
      .limit(500)
      .abortSignal(signal),
  ) ?? []
export type CustomerStatement = Awaited<ReturnType<typeof readStatements>>[number]

export const statementsOf = (companyId: string | null) =>
  tableQuery({
    key: ['fiscora-statements', companyId],
    tables: ['ledgra_customer_statements', 'ledgra_contacts'],
    enabled: companyId !== null,
    read: (signal) => readStatements(companyId!, signal),
  })

export const customerOf = ({ contact }: CustomerStatement): string =>
  contact?.display_name || contact?.name || 'Unnamed customer'

/** One statement, or several behind each other. */
export const statementPaperOf = (ids: readonly string[]) =>
  tableQuery({
    key: ['fiscora-statement-paper', ids],
    tables: ['ledgra_customer_statements', 'ledgra_companies', 'ledgra_contacts'],
    read: async () => {
      const sources = await Promise.all(
        ids.map(async (id) =>
          readStatementSource(await callDatabase('ledgra_statement', { p_id: id })),
        ),
      )
      const logo = await inlineLogo(readText(sources[0]?.company.logo_url, ''))
      const [first, ...rest] = sources.map((source) => buildStatementPaper(source, logo))
      return writeTradePaper(first!, ...rest)
    },
  })

interface StatementRequest {
  companyId: string
  contactId: string
  periodStart: Day
  periodEnd: Day
  statementId?: string
  autoSend?: boolean
  message?: string
}

export const generateStatement = (request: StatementRequest) =>
  write({
    run: () => callFunction('ledgra-generate-statement', request),
    changes: ['ledgra_customer_statements', 'ledgra_number_sequences'],
    failure: false,
  })
