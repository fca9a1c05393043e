import { type NewRow, type Row, type RowChange, supabase } from '#core/data/client.ts'
import { BackendError, dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { queryClient, tableQuery } from '#core/data/queries.ts'
import { readAll } from '#core/data/readAll.ts'
import { write } from '#core/data/write.ts'
import type { Json } from '#lib/database.generated.ts'
import { isObject, type JsonObject, readObject } from '#lib/read.ts'

export type FinanceCompany = Row<'ledgra_companies'>

/** Everything that can be said of a company when it is set up; who did it is the database's to say. */
export type NewFinanceCompany = Omit<NewRow<'ledgra_companies'>, 'created_by'>

/** Columns to change. Of `settings`, only the keys that differ from what is stored are written. */
export type CompanyChange = { id: string; settings?: unknown } & Omit<
  RowChange<'ledgra_companies'>,
  'settings'
>

/** Every company that the user may see, the oldest first. */
export const companiesOf = (userId: string | undefined) =>
  tableQuery<FinanceCompany[]>({
    key: ['fiscora-companies', userId ?? null],
    tables: ['ledgra_companies', 'ledgra_members', 'workspace_members'],
    enabled: Boolean(userId),
    read: (signal) =>
      readAll((from, to) =>
        supabase
          .from('ledgra_companies')
          .select()
          .order('created_at')
          .order('id')
          .range(from, to)
          .abortSignal(signal),
      ),
  })

const changes = ['ledgra_companies', 'ledgra_audit_log'] as const

/** Shows a company as it was read back, before the lists are read again. */
function showCompany(company: FinanceCompany): void {
  queryClient.setQueriesData<FinanceCompany[]>({ queryKey: ['fiscora-companies'] }, (list) =>
    list?.map((each) => (each.id === company.id ? company : each)),
  )
}

export const createCompany = (company: NewFinanceCompany) =>
  write<FinanceCompany>({
    run: async () => {
      const { data: session } = await supabase.auth.getSession()
      const user = session.session?.user
      if (!user) throw new Error('Not authenticated')
      const row = dataOf(
        await supabase
          .from('ledgra_companies')
          .insert({ ...company, created_by: user.id })
          .select()
          .single(),
      )
      // In the list before it is opened, or the app would fall back to another one for a moment.
      queryClient.setQueryData(companiesOf(user.id).queryKey, (list) => [...(list ?? []), row!])
      return row!
    },
    changes,
    success: ({ name }) => `Company "${name}" created`,
  })

/** The keys of a settings object that differ from what is stored; a key that is gone is null. */
export function changedSettings(stored: unknown, next: JsonObject): JsonObject {
  const before = readObject(stored)
  const keys = new Set([...Object.keys(before), ...Object.keys(next)])
  return Object.fromEntries(
    [...keys]
      .filter((key) => JSON.stringify(before[key]) !== JSON.stringify(next[key]))
      .map((key) => [key, next[key] ?? null]),
  )
}

const mergeSettings = async (id: string, patch: JsonObject) => {
  const company = await callDatabase('ledgra_merge_settings', {
    p_company_id: id,
    p_patch: patch as Json,
  })
  showCompany(company as FinanceCompany)
  return company as FinanceCompany
}

/** Puts whole objects under their keys of `settings`. What others save under other keys stays. */
export const saveCompanySettings = (id: string, patch: JsonObject) =>
  write({ run: () => mergeSettings(id, patch), changes, failure: false })

export const updateCompany = (stored: FinanceCompany | undefined, change: CompanyChange) =>
  write<FinanceCompany>({
    run: async () => {
      const { id, settings, ...columns } = change
      let company = stored
      if (Object.keys(columns).length > 0) {
        const answer = await supabase.from('ledgra_companies').update(columns).eq('id', id).select()
        const [row] = dataOf(answer) ?? []
        if (!row)
          throw new BackendError('refused', "Your role doesn't allow changing this company.")
        showCompany(row)
        company = row
      }
      const patch = isObject(settings) ? changedSettings(stored?.settings, settings) : {}
      if (Object.keys(patch).length > 0) company = await mergeSettings(id, patch)
      return company!
    },
    changes,
  })

/** Takes the company's books along, so the database asks for its name. */
export const deleteCompany = (id: string, name: string) =>
  write({
    run: async () => {
      await callDatabase('ledgra_delete_company', { p_company_id: id, p_name: name })
      queryClient.setQueriesData<FinanceCompany[]>({ queryKey: ['fiscora-companies'] }, (list) =>
        list?.filter((company) => company.id !== id),
      )
    },
    changes: [...changes, 'sharewick_companies'],
    success: 'Company deleted',
  })
