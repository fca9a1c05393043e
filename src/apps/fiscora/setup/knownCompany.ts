import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { countryOfSeat, findCountry, fiscalYearStartIn } from '#lib/ledger/countries.ts'
import { readFilled, readObject } from '#lib/read.ts'
import type { CompanyEntries } from './planCompany.ts'

type Known = Pick<CompanyEntries, 'name' | 'country' | 'base_currency' | 'fiscal_year_start'>

/** The workspace's first company that has shareholders and no books yet: whose books these probably are. */
export const knownCompany = (workspaceId: string) =>
  tableQuery<Known | null>({
    key: ['fiscora-known-company', workspaceId],
    tables: ['sharewick_companies', 'sharewick_settings'],
    read: async (signal) => {
      const [found] =
        dataOf(
          await supabase
            .from('sharewick_companies')
            .select('name, jurisdiction, sharewick_settings (settings)')
            .eq('workspace_id', workspaceId)
            .is('ledgra_company_id', null)
            .order('created_at')
            .order('id')
            .limit(1)
            .abortSignal(signal),
        ) ?? []
      if (!found) return null
      const country = countryOfSeat(found.jurisdiction ?? '')
      const { currency } = readObject(readObject(found.sharewick_settings).settings)
      return {
        name: found.name,
        country,
        base_currency: readFilled(currency) ?? findCountry(country)?.currency ?? 'USD',
        fiscal_year_start: fiscalYearStartIn(country),
      }
    },
  })
