/*
 * Puts the user's own letter templates above the ready-made ones. The first are a register that
 * can be edited through its list; the others come from a constant and are only shown.
 */
import { Badge } from '#core/ui/Badge.tsx'
import { Section } from '#core/ui/Page.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { outreachTemplateCategories, outreachTemplates } from '#lib/fundraising/letters.ts'
import { letterTemplates } from '../letters/letterTemplates.ts'
import { EntryList } from '../parts/EntryList.tsx'

/** Letters to begin with: one's own, and ready-made ones. */
export default function Templates() {
  // Sections follow the order of the category list, and templates keep their own order within
  // each. A template whose category isn't in that list would not appear.
  return (
    <>
      <Section title="Your templates">
        <EntryList register={letterTemplates} />
      </Section>
      {outreachTemplateCategories.map((category) => (
        <Section key={category} title={category}>
          <div className="grid grid-cols-1 gap-4 @2xl/view:grid-cols-2">
            {outreachTemplates
              .filter((one) => one.category === category)
              .map(({ id, name, subject, body }) => (
                <Panel key={id} title={name} aside={<Badge>Ready-made</Badge>}>
                  <p className="font-medium">{subject}</p>
                  <p className="whitespace-pre-wrap text-muted-foreground">{body}</p>
                </Panel>
              ))}
          </div>
        </Section>
      ))}
    </>
  )
}
