/*
 * Lists the services that contracts work with, as a grid of cards. Four entries are constants; the
 * fifth, for the AI model, is built on each render from `useAiReady`, so its text, status and link
 * change together when a model becomes available.
 */
import { Coins, FilePenLine, FileSpreadsheet, PenLine, Sparkles } from 'lucide-react'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { type ContractIntegration, IntegrationCard } from './IntegrationCard.tsx'

/**
 * Their status is fixed as connected, not looked up. Names serve as React keys in the grid, so
 * each must be unique, also against the AI entry.
 */
const own: ContractIntegration[] = [
  {
    name: 'Inkseal',
    description: 'Contracts go out from here and are signed there; status and dates come back.',
    icon: PenLine,
    category: 'Signing',
    status: 'connected',
    features: ['Signing links', 'Reminders', 'Sealed PDF', 'Signatures on paper'],
    place: '/inkseal/settings',
  },
  {
    name: 'Scrivana',
    description: 'The texts of contracts and templates, with versions and comments.',
    icon: FilePenLine,
    category: 'Texts',
    status: 'connected',
    features: ['Word and PDF', 'Versions', 'Comments', 'Links to read'],
    place: '/scrivana',
  },
  {
    name: 'Dealwright',
    description: 'One currency and the same exchange rates for sums of deals and contracts.',
    icon: Coins,
    category: 'Figures',
    status: 'connected',
    features: ['Currency', 'Exchange rates'],
    place: '/dealwright/settings',
  },
  {
    name: 'Spreadsheets',
    description: 'Contracts come in from CSV and Excel files, and go out as such.',
    icon: FileSpreadsheet,
    category: 'Files',
    status: 'connected',
    features: ['CSV', 'Excel'],
    place: '/pactora/contracts',
  },
]

/** What contracts really work together with. */
export default function Integrations() {
  const isReady = useAiReady()
  // Without a model, spreading `false` adds nothing, so `place` stays absent and the card has no
  // link; the description then tells how to get one.
  const services: ContractIntegration[] = [
    ...own,
    {
      name: 'AI model',
      description: isReady
        ? 'Reads contracts, judges clauses and drafts texts.'
        : 'An administrator can add a model in the backend’s settings.',
      icon: Sparkles,
      category: 'Help',
      status: isReady ? 'connected' : 'missing',
      features: ['Risk', 'Obligations', 'Redlines', 'Plain language'],
      ...(isReady && { place: '/pactora/ai-suite' }),
    },
  ]
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,20rem),1fr))] gap-3">
      {services.map((service) => (
        <li key={service.name}>
          <IntegrationCard service={service} />
        </li>
      ))}
    </ul>
  )
}
