/*
 * Calls that set up and send a newsletter through a signed-in client: the imprint, the import of
 * readers in parts, and the campaign itself. They go through must, which turns the client's
 * returned errors into thrown ones, so a failed step stops the caller.
 */
import type { SupabaseClient } from '@supabase/supabase-js'

// biome-ignore lint/suspicious/noExplicitAny: whoever measures calls the system as a program without its types would.
type Client = SupabaseClient<any, any, any>

export async function must<T>(
  answer: PromiseLike<{ data: T; error: unknown }>,
): Promise<NonNullable<T>> {
  // The NonNullable in the result is a promise to the compiler only; a null in data would pass
  // through unchanged.
  const { data, error } = await answer
  if (error) throw error
  return data as NonNullable<T>
}

export async function importReaders(ann: Client, workspaceId: string, count: number) {
  // Undefined for the first part, which leaves p_job_id out of the JSON. The answer names the job,
  // and the later parts pass it on, so they must be sent one after another.
  let job: string | undefined
  for (let from = 0; from < count; from += 250) {
    // One in five is tagged vip: 50 in each part, or 10,000 of 50,000 readers.
    const rows = Array.from({ length: 250 }, (_, n) => ({
      email: `reader${from + n}@example.com`,
      first_name: `Reader ${from + n}`,
      tags: n % 5 === 0 ? ['vip'] : [],
    }))
    const answer: { job_id: string }[] = await must(
      ann.rpc('heraldo_import_rows', {
        p_workspace_id: workspaceId,
        p_job_id: job,
        p_job: { file_name: 'readers.csv', total_rows: count },
        p_columns: ['email', 'first_name', 'tags'],
        p_mode: 'skip',
        p_rows: rows,
      }),
    )
    job = answer[0]?.job_id
  }
}

/** Has a newsletter of the usual length go out to all readers. */
export async function sendNews(ann: Client, workspaceId: string) {
  // Twenty repetitions in ten blocks put 200 placeholders for the first name into one mail.
  const text = 'Dear {{first_name}}, this is what happened in the last week. '.repeat(20)
  const blocks: object[] = Array.from({ length: 10 }, () => ({ type: 'text', content: { text } }))
  blocks.push({ type: 'button', content: { text: 'Read on', url: 'https://example.com/' } })
  const news = { workspace_id: workspaceId, name: 'News', subject: 'News', content: { blocks } }
  const { id } = await must(ann.from('heraldo_campaigns').insert(news).select('id').single())
  // Returns once the start is accepted. Callers follow the sending itself in heraldo_send_jobs.
  await must(ann.rpc('heraldo_start_campaign', { p_campaign_id: id }))
}

/** What stands below every newsletter. */
export const writeImprint = (ann: Client, workspace_id: string) =>
  must(
    ann
      .from('heraldo_settings')
      .insert({ workspace_id, company_name: 'Northwind', company_address: '1 Main Street' })
      .select(),
  )
