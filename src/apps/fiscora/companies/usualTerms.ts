import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { readFilled, readNumber, readObject } from '#lib/read.ts'
import { formatCompanyAddress } from '#lib/trade/papers/buildTradePaper.ts'

/** What the workspace's first books say, for quotes, costs and senders to begin with. */
export const usualTermsOf = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['usual-terms', workspaceId ?? null],
    tables: ['ledgra_companies', 'ledgra_tax_rates'],
    enabled: Boolean(workspaceId),
    read: async () => {
      const terms = readObject(
        await callDatabase('ledgra_usual_terms', { p_workspace_id: workspaceId ?? '' }),
      )
      return {
        currency: readFilled(terms.currency),
        /** In percent. */
        taxRate: 'tax_rate' in terms ? readNumber(terms.tax_rate, 0) : undefined,
        address: formatCompanyAddress(terms.address),
      }
    },
  })
