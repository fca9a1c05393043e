/*
 * Shows a landing page to visitors. The code from the address asks for the page through
 * SharedView, then its two stored lists are paired into sections and drawn.
 */
import { useParams } from 'react-router'
import { SharedView } from '#core/outside/SharedView.tsx'
import type { OpenForm } from '../forms/signUp.ts'
import { LandingSections } from './LandingSections.tsx'
import { readSections } from './sections.ts'

interface OpenPage {
  name: string
  code: string
  sections: unknown
  contents: unknown
  forms: OpenForm[]
}

/** A landing page at its public address. */
export default function LandingPage() {
  // Only the code picks the page; the slug beside it in the address isn't read.
  const { code = '' } = useParams()
  return (
    <SharedView<OpenPage>
      from="heraldo-visit"
      link={{ page: code }}
      noun="page"
      titleOf={(page) => page?.name ?? 'Page'}
    >
      {(page) => (
        <main>
          <LandingSections
            sections={readSections(page.sections, page.contents)}
            forms={page.forms}
            code={code}
          />
        </main>
      )}
    </SharedView>
  )
}
