import { useState } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { Page } from '#core/ui/Page.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { matchesSearch } from '#lib/text.ts'
import { guidance } from './guidance.ts'

/** What helps newsletters to be read, in a few sentences each. */
export default function HeraldoInfoCenter() {
  const [search, setSearch] = useState('')
  const shown = guidance.filter(({ title, text }) => matchesSearch(search, [title, text]))
  return (
    <Page className="max-w-2xl px-0 py-0">
      <SearchField label="Search the tips" value={search} onValueChange={setSearch} />
      {shown.length === 0 && <p className="text-muted-foreground">Nothing about that yet.</p>}
      {shown.map(({ title, text }) => (
        <Card key={title}>
          <details open={search !== ''}>
            <summary className="cursor-pointer font-medium">{title}</summary>
            <p className="mt-2 text-muted-foreground">{text}</p>
          </details>
        </Card>
      ))}
    </Page>
  )
}
