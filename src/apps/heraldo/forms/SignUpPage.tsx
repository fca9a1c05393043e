import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { useVisit } from '../parts/useVisit.ts'
import { SignUpForm } from './SignUpForm.tsx'
import type { OpenForm } from './signUp.ts'

/** A sign-up form by itself, or within a frame on another website. */
export default function SignUpPage() {
  const { id = '' } = useParams()
  const { answer, failure, retry } = useVisit<OpenForm>({ form: id })
  const [isFramed, setFramed] = useState(false)
  useEffect(() => {
    const isInside = window.self !== window.top
    setFramed(isInside)
    // Most websites are light whatever the device prefers, and a dark form would stand there like a hole.
    if (isInside) document.documentElement.classList.remove('dark')
  }, [])
  if (failure) {
    return (
      <OutsideMessage title="This can’t be shown" onRetry={retry}>
        {failure}
      </OutsideMessage>
    )
  }
  if (!answer) return null
  return (
    <main
      className={
        isFramed ? 'p-4' : 'mx-auto flex min-h-dvh max-w-md flex-col justify-center px-6 py-10'
      }
    >
      <SignUpForm form={answer} />
      {!isFramed && <p className="mt-6 text-center text-muted-foreground">{answer.company}</p>}
    </main>
  )
}
