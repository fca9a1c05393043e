import { useEffect, useState } from 'react'
import { useParams } from 'react-router'
import { SharedView } from '#core/outside/SharedView.tsx'
import { SignUpForm } from './SignUpForm.tsx'
import type { OpenForm } from './signUp.ts'

/** A sign-up form by itself, or within a frame on another website. */
export default function SignUpPage() {
  const { id = '' } = useParams()
  const [isFramed, setFramed] = useState(false)
  useEffect(() => {
    const isInside = window.self !== window.top
    setFramed(isInside)
    // Most websites are light whatever the device prefers, and a dark form would stand there like a hole.
    if (isInside) document.documentElement.classList.remove('dark')
  }, [])
  return (
    <SharedView<OpenForm>
      from="heraldo-visit"
      link={{ form: id }}
      noun="form"
      titleOf={(form) => (form ? `News from ${form.company}` : 'News')}
    >
      {(form) => (
        <main
          className={
            isFramed ? 'p-4' : 'mx-auto flex min-h-dvh max-w-md flex-col justify-center px-6 py-10'
          }
        >
          <SignUpForm form={form} isPage />
          {!isFramed && <p className="mt-6 text-center text-muted-foreground">{form.company}</p>}
        </main>
      )}
    </SharedView>
  )
}
