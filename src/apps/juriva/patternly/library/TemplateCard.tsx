/*
 * Draws one template as a card that opens it when clicked, with a menu and room for further
 * buttons. It keeps no state; what happens on a click is up to the caller.
 */
import type { ReactNode } from 'react'
import { Card } from '#core/ui/Card.tsx'
import { CommandMenu } from '#core/ui/CommandMenu.tsx'
import type { Command } from '#core/ui/commands.ts'
import { readList, readObject } from '#lib/read.ts'
import { plural } from '#lib/text.ts'
import { categoryName, languageName } from '../parts/choices.ts'
import { TemplateBadges } from '../parts/TemplateBadges.tsx'
import type { Template } from '../records/templates.ts'

interface TemplateCardProps {
  template: Template
  onOpen: () => void
  commands?: readonly Command[]
  /** Below: what to do with it first. */
  children?: ReactNode
}

/**
 * The title's button stretches an invisible layer over the whole card, which is why the card is
 * positioned. The menu and the children are positioned too and come later, so they lie above that
 * layer and take their own clicks. Without their “relative”, a click on them would open the
 * template.
 */
export function TemplateCard({ template, onOpen, commands = [], children }: TemplateCardProps) {
  const { title, summary, category_id, primary_language, variables_schema } = template
  // The number of fields is the length of the schema's list of keys, read with checks because the
  // schema is loosely typed JSON.
  const fields = readList(readObject(variables_schema).keys).length
  return (
    <Card interactive className="relative flex h-full flex-col gap-2">
      <div className="flex items-start gap-2">
        <button
          type="button"
          dir="auto"
          onClick={onOpen}
          className="min-w-0 flex-1 text-left font-medium after:absolute after:inset-0"
        >
          {title}
        </button>
        <div className="relative">
          <CommandMenu commands={commands} label={`Actions for ${title}`} />
        </div>
      </div>
      {summary && <p className="line-clamp-2 text-muted-foreground">{summary}</p>}
      <div className="mt-auto flex flex-wrap items-center gap-1.5 pt-1 text-muted-foreground text-xs">
        <span className="mr-auto">
          {[
            categoryName(category_id),
            languageName(primary_language),
            plural(fields, 'field'),
          ].join(' · ')}
        </span>
        <TemplateBadges template={template} />
      </div>
      {children && <div className="relative flex flex-wrap gap-2">{children}</div>}
    </Card>
  )
}
