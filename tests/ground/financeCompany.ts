import type { Json } from '#lib/database.generated.ts'
import { accountTemplates } from '#lib/ledger/accountTemplates.ts'
import { openTestBackend, type TestUser } from './backend.ts'

/** A company with a starter chart, and its trial balance as a person would write it down. */
export async function openTestCompany(baseCurrency = 'USD', env: Record<string, string> = {}) {
  const backend = await openTestBackend(env)
  const owner = await backend.user('owner')
  const workspaceId = await backend.workspace(owner)
  const { data: company, error } = await owner.client
    .from('ledgra_companies')
    .insert({ workspace_id: workspaceId, name: 'Northwind', base_currency: baseCurrency })
    .select()
    .single()
  if (error) throw error
  const companyId = company.id
  const chart = accountTemplates[0]!.accounts.map((account) => ({
    is_system: false,
    ...account,
    company_id: companyId,
  }))
  const added = await owner.client.from('ledgra_accounts').insert(chart).select()
  if (added.error) throw added.error
  const accounts = Object.fromEntries(added.data.map(({ code, id }) => [code!, id]))
  const codes = Object.fromEntries(added.data.map(({ code, id }) => [id, code!]))

  const sql = <Row = Record<string, unknown>>(text: string, params?: unknown[]) =>
    backend.context.engine.asOwner(async (db) => (await db.query<Row>(text, params)).rows)

  async function add(table: string, row: object): Promise<string> {
    const added = await owner.client
      .from(table as 'ledgra_contacts')
      .insert({ company_id: companyId, ...row } as never)
      .select('id')
      .single()
    if (added.error) throw added.error
    return added.data.id
  }

  type Document = Record<string, unknown> & { id: string; status: string }
  const called = <Answer>({
    data,
    error,
  }: {
    data: unknown
    error: { message: string } | null
  }) => {
    if (error) throw new Error(error.message)
    return data as Answer
  }
  const json = (value: object) => value as Json

  return {
    backend,
    owner,
    companyId,
    accounts,
    sql,
    add,
    /** Saves a document and takes it to a status. */
    save: async (
      kind: string,
      document: object,
      lines?: object[],
      status?: string,
      details: object = {},
      who: TestUser = owner,
    ) =>
      called<Document>(
        await who.client.rpc('ledgra_save_document', {
          p_company_id: companyId,
          p_kind: kind,
          p_document: json(document),
          ...(lines && { p_lines: json(lines) }),
          ...(status && { p_status: status }),
          p_details: json(details),
        }),
      ),
    move: async (kind: string, id: string, status: string, details: object = {}, who = owner) =>
      called<Document>(
        await who.client.rpc('ledgra_move_document', {
          p_kind: kind,
          p_id: id,
          p_status: status,
          p_details: json(details),
        }),
      ),
    pay: async (kind: string, id: string, payment: object) =>
      called<Document>(
        await owner.client.rpc('ledgra_record_payment', {
          p_kind: kind,
          p_id: id,
          p_payment: json(payment),
        }),
      ),
    useCredit: async (kind: string, id: string, use: object) =>
      called<Document>(
        await owner.client.rpc('ledgra_use_credit', { p_kind: kind, p_id: id, p_use: json(use) }),
      ),
    call: async (name: string, args: object) =>
      called<Document>(await owner.client.rpc(name as 'ledgra_add_landed_cost', args as never)),
    /** What each account holds since `before`, debits above 0, without those that hold nothing. */
    trialBalance: async (before: Record<string, number> = {}): Promise<Record<string, number>> => {
      const rows = await sql<{ account_id: string; balance: string }>(
        `select l.account_id, sum(l.base_debit - l.base_credit)::text as balance
         from ledgra_journal_lines l join ledgra_journal_entries e on e.id = l.journal_entry_id
         where e.is_posted and e.company_id = $1 group by 1`,
        [companyId],
      )
      const changes = rows.map(({ account_id, balance }): [string, number] => {
        const code = codes[account_id]!
        return [code, Math.round((Number(balance) - (before[code] ?? 0)) * 100) / 100]
      })
      return Object.fromEntries(changes.filter(([, balance]) => balance !== 0))
    },
  }
}

export type TestCompany = Awaited<ReturnType<typeof openTestCompany>>
