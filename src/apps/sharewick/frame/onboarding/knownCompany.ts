import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { findCountry } from '#lib/ledger/countries.ts'
import { readObject } from '#lib/read.ts'
import type { NewCompanyAnswers } from './createCompany.ts'

type Known = Pick<NewCompanyAnswers, 'name' | 'jurisdiction' | 'currency'>

/** The workspace's first company that keeps its books here: whose shares these probably are. Samples aside. */
export const knownCompany = (workspaceId: string) =>
  tableQuery<Known | null>({
    key: ['sharewick-known-company', workspaceId],
    tables: ['ledgra_companies', 'sharewick_companies'],
    enabled: workspaceId !== '',
    read: async (signal) => {
      const [books, companies] = await Promise.all([
        supabase
          .from('ledgra_companies')
          .select('name, address, base_currency')
          .eq('workspace_id', workspaceId)
          .is('settings->demo', null)
          .order('created_at')
          .order('id')
          .limit(20)
          .abortSignal(signal),
        supabase
          .from('sharewick_companies')
          .select('name')
          .eq('workspace_id', workspaceId)
          .abortSignal(signal),
      ])
      const taken = new Set(dataOf(companies)?.map(({ name }) => name))
      const found = dataOf(books)?.find(({ name }) => !taken.has(name))
      if (!found) return null
      const { country } = readObject(found.address)
      return {
        name: found.name,
        jurisdiction: findCountry(country)?.name ?? '',
        currency: found.base_currency,
      }
    },
  })
