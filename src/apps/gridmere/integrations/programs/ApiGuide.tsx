import type { ReactNode } from 'react'
import { pageSettings } from '#core/data/pageSettings.ts'
import { WebhookGuide } from '#core/programs/WebhookGuide.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { mostRecords } from '#lib/databases/sheetPermissions.ts'
import { useSheet } from '../../workbook/useSheet.ts'

const samples: Record<string, unknown> = {
  number: 12.5,
  progress: 50,
  rating: 4,
  checkbox: true,
  date: '2027-05-04',
  email: 'ann@example.com',
  url: 'https://example.com',
}

const Code = ({ children }: { children: string }) => (
  // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reachable by keyboard.
  <pre tabIndex={0} className="overflow-x-auto rounded-md bg-accent px-3 py-2 font-mono text-xs">
    {children}
  </pre>
)

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-2">
    <h3 className="font-medium">{title}</h3>
    {children}
  </section>
)

/** The interface for programs, written for the open tab: its address and its columns. */
export function ApiGuide() {
  const { databaseId, data } = useSheet()
  const base = `${pageSettings().url}/functions/v1/gridmere-api`
  const columns = data.properties
    .filter(({ type }) => type in samples || type === 'text')
    .slice(0, 3)
  const values = Object.fromEntries(
    columns.map(({ name, type }) => [name, samples[type] ?? 'Some text']),
  )
  const rows = `${base}/tables/${databaseId}/rows`
  const call = (method: string, body: object) =>
    `curl -X ${method} ${rows} \\\n  -H "Authorization: Bearer YOUR_KEY" \\\n  -d '${JSON.stringify(body)}'`
  return (
    <div className="flex flex-col gap-5">
      <p className="text-muted-foreground">
        Programs send a key with each call. Values go by the names of their columns: days as
        2027-05-04, choices by their names, null for an empty cell. Columns that are worked out are
        left out.
      </p>
      <Section title="Read rows">
        <Code>{`curl "${rows}?limit=100" \\\n  -H "Authorization: Bearer YOUR_KEY"`}</Code>
        <p className="text-muted-foreground">
          Up to {writeFigure(mostRecords)} at a time, in their order. The answer’s “next” leads on
          as <code>after=</code>; it is null at the end.{' '}
          <code>changed_after=2027-05-04T08:00:00Z</code> gives what is newer, <code>ids=</code> the
          rows named.
        </p>
      </Section>
      <Section title="Add rows">
        <Code>{call('POST', { rows: [{ values }] })}</Code>
      </Section>
      <Section title="Change rows">
        <Code>{call('PATCH', { rows: [{ id: 'ROW_ID', values }] })}</Code>
        <p className="text-muted-foreground">Cells that aren’t named stay as they are.</p>
      </Section>
      <Section title="Delete rows">
        <Code>{call('DELETE', { ids: ['ROW_ID'] })}</Code>
      </Section>
      <Section title="Find other tables">
        <Code>{`curl ${base}/tables \\\n  -H "Authorization: Bearer YOUR_KEY"`}</Code>
      </Section>
      <Section title="Refusals">
        <p className="text-muted-foreground">
          A call is done whole or not at all. 401: the key is unknown or has expired. 403: it may
          not do this. 404: the key opens no such table, or a row is gone. 422: a column can’t hold
          a value. 429: too many calls, wait a minute. “error” says more.
        </p>
      </Section>
      <Section title="Webhooks">
        <WebhookGuide>
          In “data”, “row_ids” names the rows, and “rows” holds them where there are up to 100. More
          than 5,000 come in several messages.
        </WebhookGuide>
      </Section>
    </div>
  )
}
