import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { type Answers, type FormContent, type FormQuestion, optionsOf } from '#lib/forms/form.ts'
import { answerable, pathThrough, readRules } from '#lib/forms/logic.ts'
import { type Mistake, otherMark, validateAnswer } from '#lib/forms/validateAnswer.ts'
import { readTypedNumber } from '#lib/numericText.ts'
import { readText } from '#lib/read.ts'

/** One pass through a form, as far as it has come. */
export interface Pass {
  answers: Answers
  /** What was typed for "Other", by question. */
  others: Readonly<Record<string, string>>
  /** The question in front; none once the end is reached. */
  at?: string
}

/** Somebody who looks at what they chose sees it for this long before the next question comes. */
const pause = 300

/** Numbers as the visitor writes them, "12,5" say, in the way that they are checked and stored. */
function plainNumber(answer: unknown): unknown {
  const text = readText(answer, '')
  return (
    readTypedNumber(text, navigator.language, { decimals: true, negative: true }).number || text
  )
}

/** Answers as they go out: an untouched ranking is answered with the order that it was shown in. */
const readyAnswer = (question: FormQuestion, answers: Answers): unknown => {
  const answer = answers[question.id]
  if (question.type === 'number') return plainNumber(answer)
  // That it was seen is all there is to say.
  if (question.type === 'payment') return true
  return question.type === 'ranking' ? (answer ?? optionsOf(question)) : answer
}

/** The way through the form as the server finds it, which reads the same answers. */
const wayOf = (
  questions: readonly FormQuestion[],
  rules: ReturnType<typeof readRules>,
  answers: Answers,
) =>
  pathThrough(
    questions,
    rules,
    Object.fromEntries(questions.map((question) => [question.id, readyAnswer(question, answers)])),
  )

interface PlayerOptions {
  form: Pick<FormContent, 'questions' | 'logic_rules'>
  start?: Pass
  /** After each step that was taken; `isFinal` once nothing is left to answer. */
  onStep: (pass: Pass, isFinal: boolean) => void
}

/** The way of one visitor through a form: what they answer, which question comes next, and what keeps them from it. */
export function usePlayer({ form: { questions, logic_rules }, start, onStep }: PlayerOptions) {
  const rules = useMemo(() => readRules(logic_rules), [logic_rules])
  const [pass, setPass] = useState<Pass>(
    () => start ?? { answers: {}, others: {}, at: questions[0]?.id },
  )
  const [error, setError] = useState<Mistake>()
  // What was answered a moment before an advance counts, also where nothing was drawn since.
  const live = useRef(pass)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const change = useCallback((next: Partial<Pass>) => {
    live.current = { ...live.current, ...next }
    setPass(live.current)
  }, [])

  const path = wayOf(questions, rules, pass.answers)
  const placeOf = (id: string | undefined) =>
    id ? path.findIndex((each) => each.id === id) : path.length
  const place = placeOf(pass.at)
  const question = path[place]

  const advance = () => {
    clearTimeout(timer.current)
    const now = live.current
    const current = questions.find(({ id }) => id === now.at)
    if (!current) return
    const mistake = validateAnswer(
      current,
      readyAnswer(current, now.answers),
      now.others[current.id],
    )
    setError(mistake)
    if (mistake) return
    const way = wayOf(questions, rules, now.answers)
    const next = way[way.findIndex(({ id }) => id === current.id) + 1]
    const isFinal = !next || next.type === 'thankyou'
    change({ at: next?.id })
    const ready = answerable(way).flatMap((each) => {
      const reached =
        way.indexOf(each) <= way.indexOf(current) || now.answers[each.id] !== undefined
      return reached ? [[each.id, readyAnswer(each, now.answers)] as const] : []
    })
    onStep({ ...live.current, answers: Object.fromEntries(ready) }, isFinal)
  }
  const advanceRef = useRef(advance)
  advanceRef.current = advance

  return {
    pass,
    question,
    /** Counted among those that can be answered. */
    number: answerable(path.slice(0, place + 1)).length,
    total: answerable(path).length,
    error,
    answer: (value: unknown) => {
      const { at, answers } = live.current
      if (at) change({ answers: { ...answers, [at]: value } })
      setError(undefined)
    },
    sayOther: (text: string) => {
      const { at, others } = live.current
      if (at) change({ others: { ...others, [at]: text } })
    },
    advance,
    /** Two quick presses lead on once. */
    advanceSoon: () => {
      clearTimeout(timer.current)
      timer.current = setTimeout(() => advanceRef.current(), pause)
    },
    back:
      place > 0
        ? () => {
            clearTimeout(timer.current)
            setError(undefined)
            change({ at: path[place - 1]!.id })
          }
        : undefined,
    /** Where a question stands on the way; -1 for those that are passed over. The end, which has no id, is behind all. */
    placeOf,
    /** Leads back to a question that was answered before. */
    show: (id: string) => {
      clearTimeout(timer.current)
      setError(undefined)
      change({ at: id })
    },
    /** Leads back to an answer that the server didn't take. */
    correct: useCallback(
      (questionId: string, mistake: Mistake) => {
        change({ at: questionId })
        setError(mistake)
      },
      [change],
    ),
  }
}

export { otherMark }
export type Player = ReturnType<typeof usePlayer>
