/*
 * Shows one envelope as a card: its status icon, title, matter number and date, a progress bar of
 * signatures, and a round badge with initials for each signer. Everything is worked out from the
 * `envelope` prop on each render, and the card holds no state of its own. Clicks and menu commands
 * go back to the parent through callbacks. The title button stretches over the whole card through
 * its `after:inset-0` layer, so the menu and the signer list are `relative` to stay above it and
 * remain reachable.
 */
import { BellRing, Download, Eye } from 'lucide-react'
import { Bar } from '#core/ui/Bar.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import { cn } from '#core/ui/cn.ts'
import { useNotation } from '#core/ui/notation.ts'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import type { LegalEnvelope } from '../records/envelopes.ts'
import { envelopeStatusOf } from './envelopeStatuses.ts'

/**
 * Keyed by the status of a single signer, not of the envelope, whose colours come from
 * `envelopeStatusOf`. A further signer status needs an entry here to get its colours.
 */
const circles = {
  signed: 'bg-success-tint text-success',
  declined: 'bg-destructive-tint text-destructive',
  pending: 'bg-accent text-muted-foreground',
}

/**
 * Takes the first character of the first two words, so "First Second Third" gives "FS". Empty
 * words from double spaces are dropped before the cut, or they would use up one of the two places.
 * Spreading the word splits it by code points, so a character outside the basic plane is not cut
 * in half. An empty name gives an empty string.
 */
const initialsOf = (name: string) =>
  name
    .split(' ')
    .filter(Boolean)
    .map((word) => [...word][0])
    .slice(0, 2)
    .join('')

interface JurivaEnvelopeCardProps {
  envelope: LegalEnvelope
  matterNumber: string | undefined
  isSelected: boolean
  onSelect: (id: string) => void
  /** Writes to those whose turn it is. */
  onRemind?: (envelope: LegalEnvelope) => unknown
  /**
   * Left out, the menu command is marked unavailable, as with `onRemind`.
   */
  onDownload?: (envelope: LegalEnvelope) => unknown
}

/** A paper that is out to be signed, and who has done so. */
export function JurivaEnvelopeCard(props: JurivaEnvelopeCardProps) {
  const { envelope, matterNumber, isSelected, onSelect, onRemind, onDownload } = props
  // `document` is the envelope's title here and hides the browser's global of the same name within
  // this component.
  const { id, document, status, createdAt, signers } = envelope
  const { icon: Icon, tile, label } = envelopeStatusOf(status)
  const { date } = useNotation()
  const signed = signers.filter((signer) => signer.status === 'signed').length
  // Whole percent, so 2 of 3 signed gives 67. An envelope without signers gives 0, where the
  // division would yield NaN. The bar takes the same rounded number divided by 100, so it agrees
  // with the text beside it.
  const share = signers.length > 0 ? Math.round((signed / signers.length) * 100) : 0
  // Only these two statuses allow a reminder; a draft or a completed envelope does not.
  const isWaiting = ['pending', 'partial'].includes(status)
  return (
    <Card
      interactive
      className={cn('relative flex flex-col gap-3', isSelected && 'ring-2 ring-primary')}
    >
      <div className="flex items-start gap-3">
        <span className={cn('grid size-8 shrink-0 place-items-center rounded-md', tile)}>
          <Icon aria-label={label} className="size-4" />
        </span>
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={() => onSelect(id)}
            className="block max-w-full truncate text-left font-semibold after:absolute after:inset-0 after:rounded-lg"
          >
            {document}
          </button>
          <p className="truncate text-muted-foreground text-xs">
            {[matterNumber, date(createdAt)].filter(Boolean).join(' · ')}
          </p>
        </div>
        <div className="relative">
          <CommandMenu
            label={`More about ${document}`}
            commands={[
              { id: `envelope.view.${id}`, label: 'View', icon: Eye, run: () => onSelect(id) },
              {
                id: `envelope.remind.${id}`,
                label: 'Send Reminder',
                icon: BellRing,
                available: Boolean(onRemind) && isWaiting,
                run: () => onRemind?.(envelope),
              },
              {
                id: `envelope.download.${id}`,
                label: 'Download',
                icon: Download,
                available: Boolean(onDownload && envelope.file),
                run: () => onDownload?.(envelope),
              },
            ]}
          />
        </div>
      </div>
      <div>
        <p className="mb-1.5 flex justify-between text-xs tabular-nums">
          <span>
            {signed}/{signers.length} signed
          </span>
          <span className="text-muted-foreground">{share}%</span>
        </p>
        <Bar fraction={share / 100} className="h-1.5" />
      </div>
      <ul className="relative flex flex-wrap gap-1 self-start">
        {signers.map((signer) => (
          <li key={signer.id}>
            <Tooltip content={`${signer.name}: ${signer.status}`}>
              <span
                role="img"
                aria-label={`${signer.name}: ${signer.status}`}
                className={cn(
                  'grid size-6 place-items-center rounded-full font-medium text-2xs',
                  circles[signer.status],
                )}
              >
                {initialsOf(signer.name)}
              </span>
            </Tooltip>
          </li>
        ))}
      </ul>
    </Card>
  )
}
