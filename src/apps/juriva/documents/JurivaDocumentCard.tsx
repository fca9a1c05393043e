/*
 * Draws one document as a card with its type icon, status, title, version, page count and date. It
 * looks up neither versions nor matters itself: the version, the client and the commands come from
 * the list that renders it, and a press goes back through onOpen with the document's id.
 */
import { BriefcaseBusiness, Clock } from 'lucide-react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { useNotation } from '#core/ui/notation.ts'
import { plural } from '#lib/text.ts'
import { lookOf } from '../parts/looks.tsx'
import type { LegalDocument } from '../records/documents.ts'
import { documentStatuses, documentTypeOf } from './documentKinds.ts'

interface JurivaDocumentCardProps {
  document: LegalDocument
  version: number
  /**
   * Undefined for a paper whose matter or client isn't known; the line with the briefcase is then
   * left out.
   */
  client: string | undefined
  commands: Command[]
  onOpen: (id: string) => void
}

export function JurivaDocumentCard(props: JurivaDocumentCardProps) {
  // The title button has an after layer stretched over the whole card, so a press beside the title
  // opens the document too. This needs the card to be relative, and the badge and menu to be
  // raised with z-1; without that the layer would lie over the menu and take its clicks.
  const { document, version, client, commands, onOpen } = props
  const { id, title, document_type, status, pages, updated_at } = document
  const { icon: Icon } = documentTypeOf(document_type)
  const { label, tone } = lookOf(documentStatuses, status)
  const { date } = useNotation()
  return (
    <Card interactive className="relative flex h-full flex-col gap-3">
      <div className="flex items-start justify-between gap-2">
        <span className="grid size-9 place-items-center rounded-md bg-primary-tint text-primary">
          <Icon aria-hidden className="size-4.5" />
        </span>
        <span className="relative z-1 flex items-center gap-1">
          <Badge tone={tone}>{label}</Badge>
          <CommandMenu label={`Actions for ${title}`} commands={commands} />
        </span>
      </div>
      <div className="flex-1">
        <button
          type="button"
          onClick={() => onOpen(id)}
          className="line-clamp-2 text-left font-medium after:absolute after:inset-0 after:rounded-lg"
        >
          {title}
        </button>
        {client && (
          <p className="mt-1 flex items-center gap-1.5 text-muted-foreground text-xs">
            <BriefcaseBusiness aria-hidden className="size-3 shrink-0" />
            <span className="truncate">{client}</span>
          </p>
        )}
      </div>
      <p className="flex justify-between border-t pt-2 text-muted-foreground text-xs">
        <span>
          v{version} · {plural(pages ?? 1, 'page')}
        </span>
        <span className="flex items-center gap-1">
          <Clock aria-hidden className="size-3" /> {date(updated_at)}
        </span>
      </p>
    </Card>
  )
}
