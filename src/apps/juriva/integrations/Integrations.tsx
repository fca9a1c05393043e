/*
 * Lists the services the practice works with as cards, each with a category, a state and, where
 * there is one, a link to its page. Four entries come from `own`, and the AI model is added during
 * render because its text, state and link depend on `useAiReady`. Whether the books exist decides
 * the wording and state of the accounting entry. The markup knows nothing of single services and
 * goes only by which optional fields an entry has.
 */
import {
  ArrowUpRight,
  BadgeDollarSign,
  FilePenLine,
  type LucideIcon,
  Mail,
  Sparkles,
  UserRoundPen,
} from 'lucide-react'
import { Link } from 'react-router'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { Badge, StatusBadge } from '#core/ui/Badge.tsx'
import { buttonClass } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { useJuriva } from '../parts/useJuriva.ts'
import { useBooks } from '../records/hours.ts'

/**
 * One card's data. The optional fields steer the markup: without `isReady` there is no state
 * badge, and without `place` there is no link.
 */
interface Service {
  name: string
  category: string
  icon: LucideIcon
  description: string
  features: readonly string[]
  /** Whether it works here; left out where only each use tells. */
  isReady?: boolean
  /**
   * Path within the app that the card's link opens.
   */
  place?: string
}

/**
 * Builds the list anew on each call, since the accounting entry changes with `hasBooks`: with
 * books it reads as connected, without them it explains what is needed. Its link stays in both
 * cases. The entry for letters leaves out `isReady`, so that card claims neither state.
 */
const own = (hasBooks: boolean): Service[] => [
  {
    name: 'Scrivana',
    category: 'Papers',
    icon: FilePenLine,
    description: 'Briefs and letters are written there, and belong to their matter here.',
    features: ['Versions', 'Comments', 'Word and PDF'],
    isReady: true,
    place: '/scrivana',
  },
  {
    name: 'Fiscora',
    category: 'Accounting',
    icon: BadgeDollarSign,
    description: hasBooks
      ? 'A matter is a project there: its hours are approved and billed once.'
      : 'Hours and invoices need your company there, and access to its sales.',
    features: ['Hours', 'Invoices', 'Payments'],
    isReady: hasBooks,
    place: '/fiscora',
  },
  {
    name: 'Inkseal',
    category: 'eSignature',
    icon: UserRoundPen,
    description: 'Papers go out from here and are signed there; each signature comes back.',
    features: ['Reminders', 'Audit trail', 'Sealed PDF'],
    isReady: true,
    place: '/inkseal/settings',
  },
  {
    name: 'Letters',
    category: 'Communication',
    icon: Mail,
    description:
      'Clients and the other side hear of messages by mail. Each letter says whether it was sent.',
    features: ['Notices to clients', 'Letters to counsel'],
    place: '/juriva/messages',
  },
]

/** What the practice really works together with, each leading to where it is set up. */
export default function Integrations() {
  // Drives three things on the AI card: its description, its badge and whether it has a link.
  const isReady = useAiReady()
  const { workspaceId } = useJuriva()
  // Only `null` counts as having no books. While the answer is still `undefined`, the accounting
  // card is drawn as connected, so it does not first say "Not set up" and then change. `useBooks`
  // is a hook, so this call has to stay unconditional. For the AI model, spreading `false` adds no
  // field, which leaves `place` out until a model is ready.
  const services: Service[] = [
    ...own(useBooks(workspaceId).data !== null),
    {
      name: 'AI model',
      category: 'Research',
      icon: Sparkles,
      description: isReady
        ? 'Answers from your own sources, and names them.'
        : 'An administrator can add a model in the backend’s settings.',
      features: ['Research', 'Drafts', 'Reviews'],
      isReady,
      ...(isReady && { place: '/juriva/ai-suite' }),
    },
  ]
  // The name serves as the React key, so two services must not share one. `icon` is renamed to
  // `Icon` because JSX treats a lower-case tag as a plain HTML element. The badge tests `isReady`
  // against `undefined`, not for truth, as `false` must still show "Not set up".
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,20rem),1fr))] gap-3">
      {services.map(({ icon: Icon, place, ...service }) => (
        <li key={service.name}>
          <Card className="flex h-full flex-col gap-3">
            <div className="flex items-start gap-3">
              <span className="grid size-9 shrink-0 place-items-center rounded-md bg-primary-tint text-primary">
                <Icon aria-hidden className="size-4.5" />
              </span>
              <div className="min-w-0">
                <h2 className="truncate font-semibold">{service.name}</h2>
                <p className="text-muted-foreground">{service.description}</p>
              </div>
            </div>
            <div className="flex flex-wrap items-center gap-2">
              <Badge>{service.category}</Badge>
              {service.isReady !== undefined && (
                <StatusBadge tone={service.isReady ? 'success' : 'neutral'}>
                  {service.isReady ? 'Connected' : 'Not set up'}
                </StatusBadge>
              )}
            </div>
            <p className="text-muted-foreground text-xs">{service.features.join(' · ')}</p>
            {place && (
              <Link to={place} className={cn(buttonClass('outline', 'sm'), 'mt-auto self-start')}>
                Open <ArrowUpRight aria-hidden />
              </Link>
            )}
          </Card>
        </li>
      ))}
    </ul>
  )
}
