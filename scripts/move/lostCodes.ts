import type { Engine } from '../../backend/engine/engine.ts'

/**
 * Open agreements whose signers type an access code. Codes are kept as digests that only this machine's own key
 * can make, so nobody gets in with theirs elsewhere.
 */
export async function lostCodes(source: Engine): Promise<string[]> {
  const { rows } = await source.asOwner((db) =>
    db.query<{ agreement: string }>(`
      select distinct format('%s (%s)', d.title, s.email) as agreement
      from public.inkseal_access_codes c join public.inkseal_signers s on s.id = c.signer_id
      join public.inkseal_documents d on d.id = s.document_id
      where s.auth_method = 'access_code' and s.status not in ('signed', 'completed', 'declined')
        and d.status in ('sent', 'pending', 'in_progress')`),
  )
  return rows.map(({ agreement }) => agreement)
}
