import { type RichDocument, type RichNode, textAttribute } from '#lib/richText/document.ts'
import { collectVariableKeys } from './resolveVariables.ts'
import { isVariable } from './variable.ts'

/** A part of a template's text with a title of its own. */
export interface TemplateSection {
  id: string
  /** The clause of the library that it came from. */
  clause_id: string | null
  clause_slug: string | null
  title: string
  content: RichNode[]
  /** The keys of the fields that stand in it. */
  variables: string[]
}

export const newTemplateSection = (title = ''): TemplateSection => ({
  id: crypto.randomUUID(),
  clause_id: null,
  clause_slug: null,
  title,
  content: [],
  variables: [],
})

/** A title is typed as plain text, in which fields stand as "{{company_name}}". */
const titleOf = ({ content = [] }: RichNode): string =>
  content
    .map((node) =>
      isVariable(node) ? `{{${textAttribute(node, 'key') ?? ''}}}` : (node.text ?? ''),
    )
    .join('')

export const variablesIn = (section: Pick<TemplateSection, 'title' | 'content'>): string[] =>
  collectVariableKeys({
    type: 'doc',
    content: [{ type: 'text', text: section.title }, ...section.content],
  })

/**
 * The sections of a stored text. Their headings carry the id and the clause, so that comments and colleagues find
 * them again; a text without these is split at every heading, and its sections are counted, for everybody alike.
 */
export function docToSections(body: RichDocument | null | undefined): TemplateSection[] {
  const blocks = Array.isArray(body?.content) ? body.content : []
  const isMarked = blocks.some((node) => textAttribute(node, 'sectionId'))
  const sections: TemplateSection[] = []
  const open = (title: string, heading?: RichNode) => {
    const section = {
      ...newTemplateSection(title),
      id: (heading && textAttribute(heading, 'sectionId')) ?? `section-${sections.length + 1}`,
      clause_id: (heading && textAttribute(heading, 'clauseId')) ?? null,
      clause_slug: (heading && textAttribute(heading, 'clauseSlug')) ?? null,
    }
    sections.push(section)
    return section
  }
  for (const node of blocks) {
    const id = textAttribute(node, 'sectionId')
    if (node.type === 'heading' && (id || !isMarked))
      open(titleOf(node) || (id ? '' : 'Section'), node)
    else (sections.at(-1) ?? open('Untitled Section')).content.push(node)
  }
  return sections.map((section) => ({ ...section, variables: variablesIn(section) }))
}

export const sectionsToDoc = (sections: readonly TemplateSection[]): RichDocument => ({
  type: 'doc',
  content: sections.flatMap(({ id, clause_id, clause_slug, title, content }) => [
    {
      type: 'heading',
      attrs: { level: 2, sectionId: id, clauseId: clause_id, clauseSlug: clause_slug },
      ...(title && { content: [{ type: 'text', text: title }] }),
    },
    ...content,
  ]),
})
