import { type ReactNode, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Section } from '#core/ui/Page.tsx'

interface PeopleProps<Item> {
  title: string
  people: readonly Item[]
  children: (person: Item) => ReactNode
}

const firstShown = 50

/** One of the lists, with its count; a long one opens on request. */
export function People<Item>({ title, people, children }: PeopleProps<Item>) {
  const [showsAll, setShowsAll] = useState(false)
  if (people.length === 0) return null
  return (
    <Section
      title={
        <>
          {title} <span className="ml-1 font-normal text-muted-foreground">{people.length}</span>
        </>
      }
    >
      <Card className="p-0">
        <ul className="divide-y">
          {(showsAll ? people : people.slice(0, firstShown)).map(children)}
        </ul>
      </Card>
      {!showsAll && people.length > firstShown && (
        <Button variant="ghost" size="sm" onClick={() => setShowsAll(true)}>
          Show all {people.length}
        </Button>
      )}
    </Section>
  )
}

export function Person({ name, email }: { name?: string; email: string }) {
  return (
    <div className="min-w-0 flex-1">
      <p className="truncate font-medium">{name || email}</p>
      {name && <p className="truncate text-muted-foreground text-xs">{email}</p>}
    </div>
  )
}
