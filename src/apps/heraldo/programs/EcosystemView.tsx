/*
 * Draws a grid of links to sibling apps, each with its icon, its name and a sentence on how it
 * treats the same contacts. Everything comes from one constant list, so nothing is loaded. An
 * entry's `id` serves as React key, as icon id and as the path of the link, so a new entry needs
 * an id that suits all three. The leading slash keeps the link independent of the route this page
 * hangs under.
 */
import { Link as RouterLink } from 'react-router'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import { Page } from '#core/ui/Page.tsx'

/** What other apps of the suite do with the same people and letters. */
const neighbours = [
  {
    id: 'dealwright',
    name: 'Dealwright',
    text: 'Whoever unsubscribes here gets no series of a deal either, and the other way round.',
  },
  {
    id: 'inkseal',
    name: 'Inkseal',
    text: 'What signers wait for goes out before a newsletter does.',
  },
  {
    id: 'fiscora',
    name: 'Fiscora',
    text: 'Invoices and reminders reach customers also when they have left your newsletter.',
  },
]

export default function EcosystemView() {
  return (
    <Page className="[&>*]:max-w-4xl">
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(18rem,1fr))] gap-3">
        {neighbours.map(({ id, name, text }) => (
          <li key={id}>
            <RouterLink
              to={`/${id}`}
              className="flex h-full gap-3 rounded-lg border bg-card p-4 hover:border-input"
            >
              <AppIcon appId={id} className="size-8" />
              <span>
                <span className="block font-medium">{name}</span>
                <span className="text-muted-foreground">{text}</span>
              </span>
            </RouterLink>
          </li>
        ))}
      </ul>
    </Page>
  )
}
