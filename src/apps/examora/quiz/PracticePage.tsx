/*
 * Lets somebody try a test through a shared code and see a score at the end. SharedView fetches
 * the test, and Practising holds the answers in memory and passes them to the same TestRunner that
 * a real assessment uses. Handing in sends them to be scored, and the score then takes the place
 * of the test.
 */
import { useState } from 'react'
import { useParams } from 'react-router'
import { OutsideMessage } from '#core/outside/OutsideMessage.tsx'
import { SharedView } from '#core/outside/SharedView.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { isObject } from '#lib/read.ts'
import type { Given, Paper } from './paper.ts'
import { TestRunner } from './TestRunner.tsx'
import { callQuiz } from './visit.ts'

interface Practice {
  title: string
  company: string
  /**
   * Goes straight to TestRunner, which also has to do without one.
   */
  logo?: string
  paper: Paper
}

/** A test to practise with. Its answers are scored and forgotten. */
export default function PracticePage() {
  const { code = '' } = useParams()
  return (
    <SharedView<Practice>
      from="examora-quiz"
      link={{ action: 'practise', token: code }}
      noun="practice test"
      titleOf={(shown) => shown?.title ?? 'Practice test'}
    >
      {(shown) => <Practising code={code} {...shown} />}
    </SharedView>
  )
}

function Practising({ code, title, company, logo, paper }: Practice & { code: string }) {
  const [answers, setAnswers] = useState<Record<string, Given>>({})
  const [score, setScore] = useState<{ percentage: number | null }>()
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()
  // Trying again clears only the score. The answers are still in the state, so the test comes back
  // filled in and can be changed and scored again.
  if (score) {
    return (
      <OutsideMessage title="That was the practice" onRetry={() => setScore(undefined)}>
        {score.percentage === null
          ? 'Nothing here has a right answer.'
          : `You would have reached ${score.percentage}%. What people write is read by a person, and counts for nothing here.`}{' '}
        Nothing of it was stored.
      </OutsideMessage>
    )
  }
  const submit = async () => {
    setBusy(true)
    setFailure(undefined)
    // Keeps only the answer of each entry, since that is the part sent for scoring.
    const given = Object.entries(answers).map(([id, { answer }]) => [id, answer])
    try {
      // Empty answers are left out, such as a text that was written and then deleted.
      const { score: reached } = await callQuiz<{ score: { percentage: number | null } }>({
        action: 'score',
        token: code,
        answers: Object.fromEntries(given.filter(([, answer]) => isObject(answer) || answer)),
      })
      setScore(reached)
    } catch (error) {
      // The message takes the place of the usual notice above the test. The answers stay, so
      // handing in can be repeated.
      setFailure((error as Error).message)
    } finally {
      setBusy(false)
    }
  }
  return (
    <TestRunner
      title={title}
      company={company}
      logo={logo}
      paper={paper}
      answers={answers}
      onGive={(id, given) => setAnswers((held) => ({ ...held, [id]: given }))}
      onSubmit={submit}
      isSubmitting={isBusy}
      notice={
        <Notice tone={failure ? 'destructive' : 'info'} className="mb-5 text-base">
          {failure ?? 'This is for practice. Take your time: nobody sees your answers.'}
        </Notice>
      }
    />
  )
}
