import { useEffect } from 'react'
import { useParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import type { OpenForm } from '../forms/signUp.ts'
import { useVisit } from '../parts/useVisit.ts'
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
  const { code = '' } = useParams()
  const { answer, failure, retry } = useVisit<OpenPage>({ page: code })
  useEffect(() => {
    if (answer) document.title = answer.name
  }, [answer])
  if (failure) {
    return (
      <OutsideMessage title="This can’t be shown" onRetry={retry}>
        {failure}
      </OutsideMessage>
    )
  }
  if (!answer) return null
  return (
    <main>
      <LandingSections
        sections={readSections(answer.sections, answer.contents)}
        forms={answer.forms}
        code={code}
      />
    </main>
  )
}
