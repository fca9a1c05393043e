/*
 * Turns a question and its current answer into the widget for its type, with one switch that picks
 * it. The answer comes in as value and each change goes out through onAnswer, so nothing is
 * remembered between renders here. What gets stored for choices comes from question, and what is
 * read comes from shown, which keeps answers alike in every language. Contact details, addresses
 * and payments have components of their own that get the same props.
 */
import { answerFieldClass, answerTileClass } from '#core/questions/answerClass.ts'
import { ChoiceList } from '#core/questions/ChoiceList.tsx'
import type { Choice } from '#core/questions/choice.ts'
import { FileAnswer } from '#core/questions/FileAnswer.tsx'
import { MatrixChoice } from '#core/questions/MatrixChoice.tsx'
import { PhoneInput } from '#core/questions/PhoneInput.tsx'
import { PictureChoices } from '#core/questions/PictureChoices.tsx'
import { PointScale } from '#core/questions/PointScale.tsx'
import { RankingList } from '#core/questions/RankingList.tsx'
import { SignaturePad, type Stroke } from '#core/questions/SignaturePad.tsx'
import { cn } from '#core/ui/cn.ts'
import { keysOf, optionEntries, picturesOf } from '#lib/forms/entries.ts'
import {
  contactFieldsOf,
  type FormQuestion,
  matrixColumnsOf,
  matrixRowsOf,
  optionsOf,
  pointsOf,
  usualContactFields,
} from '#lib/forms/form.ts'
import type { PlayerWords } from '#lib/forms/playerWords.ts'
import { addressParts, mostLetters } from '#lib/forms/readAnswer.ts'
import { fieldWord } from '#lib/forms/strings.ts'
import { otherMark } from '#lib/forms/validateAnswer.ts'
import type { PhoneValue } from '#lib/phone/phone.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { mediaAddress } from './formLook.ts'

export interface AnswerProps {
  /** As stored: its own texts are what answers hold. */
  question: FormQuestion
  /** As it is read. */
  shown: FormQuestion
  /**
   * Its shape depends on the type: a string for a dropdown, a number for a scale, a list for a
   * checkbox, an object for an address, true for an accepted legal text. Each case narrows it
   * before use.
   */
  value: unknown
  /**
   * What is typed beside the "other" choice. It is held apart from value, which marks that choice
   * as chosen by being otherMark.
   */
  other: string
  /**
   * One message for the whole question. The contact fields search its text to find which of them
   * it is about.
   */
  error: string | undefined
  words: PlayerWords
  /** In which it is read. */
  language?: string
  /**
   * Takes the whole new answer, also where only one part of it changed. Undefined takes the answer
   * away.
   */
  onAnswer: (value: unknown) => void
  onOther: (text: string) => void
  /** Goes on by itself a moment later. */
  onChosen: () => void
  /** Stores a file and gives what the answer holds of it. */
  onFile: (question: FormQuestion, file: File) => Promise<string>
  /** The names of files that this window has sent. */
  fileNames: Readonly<Record<string, string>>
}

/**
 * A type without an entry gets the one of short_text. Numbers use a text field with a decimal
 * keyboard, because a browser's number field reports an empty string for anything it cannot parse,
 * and the typed text would be lost.
 */
const inputs: Record<string, { type: string; inputMode?: 'decimal'; autoComplete?: string }> = {
  short_text: { type: 'text' },
  email: { type: 'email', autoComplete: 'email' },
  url: { type: 'url', autoComplete: 'url' },
  number: { type: 'text', inputMode: 'decimal' },
  date: { type: 'date' },
  time: { type: 'time' },
}

/** What an empty field shows where its author wrote nothing, in every language alike. The mark keeps an address in order. */
const usualHints: Record<string, string> = { email: 'name@example.com', url: 'https://\u200e' }

/** Typed words run in their own direction, whatever that of the form is. */
const directionOf = (value: unknown) => (value ? 'auto' : undefined)

/** Types that lead on once something was chosen. */
export const goesOnByItself = ({ type, validation }: FormQuestion): boolean =>
  ['scale', 'nps', 'rating', 'yes_no'].includes(type) ||
  (type === 'picture_choice' && !validation?.multipleSelection)

/** The widget in which a question is answered. */
export function QuestionAnswer(props: AnswerProps) {
  const { question, shown, value, words, onAnswer, onChosen } = props
  const { type, validation = {} } = question
  const label = shown.title || type
  const texts = optionsOf(shown)
  const keys = keysOf(optionEntries(question))
  const pictures = picturesOf(question)
  // Joins three lists by position, so the shown options must stand in the same order as the stored
  // ones. With "Red", "Blue" stored and "Rot", "" shown, the ids are Red and Blue and the labels
  // Rot and Blue, as an empty text falls back to the id. Pictures are looked up by the entry's
  // key, or by the id where there is no key.
  const choices = optionsOf(question).map(
    (id, i): Choice => ({
      id,
      label: texts[i] || id,
      image: mediaAddress(pictures[keys[i] ?? id]),
    }),
  )
  // Ids are compared as strings, so a stored 3 still matches the id "3".
  const list = readList(value).map(String)
  // Builds a new list and leaves the old one untouched. From a, b, toggling a gives b, while
  // toggling c gives a, b, c: the answer keeps the order of picking, not that of the options.
  const toggle = (id: string) =>
    onAnswer(list.includes(id) ? list.filter((each) => each !== id) : [...list, id])
  // The answer goes out before the signal to move on, so that the parent has heard of it by then.
  // The cases that use this are the types goesOnByItself names; change both together.
  const choose = (chosen: unknown) => {
    onAnswer(chosen)
    onChosen()
  }

  switch (type) {
    // These types take no answer, so there is no widget to draw.
    case 'welcome':
    case 'thankyou':
    case 'statement':
    case 'section':
      return null
    // The answer is a single string, wrapped in a list for ChoiceList; anything else counts as
    // nothing chosen. The "other" choice is added at the end, and only if the question asks for
    // it.
    case 'multiple_choice':
      return (
        <ChoiceList
          label={label}
          choices={[
            ...choices,
            ...(validation.showOther ? [{ id: otherMark, label: words.other }] : []),
          ]}
          chosen={typeof value === 'string' ? [value] : []}
          onToggle={onAnswer}
          other={{
            id: otherMark,
            text: props.other,
            placeholder: words.other,
            onText: props.onOther,
          }}
        />
      )
    case 'checkbox':
      return (
        <ChoiceList label={label} choices={choices} chosen={list} onToggle={toggle} isMultiple />
      )
    // One type with two shapes of answer: a list if several may be picked, a single string if not.
    // Only the single pick leads on, as with several nobody can tell which is the last.
    case 'picture_choice':
      return validation.multipleSelection ? (
        <>
          <p className="mb-2 text-base text-muted-foreground">{words.selectAll}</p>
          <PictureChoices label={label} choices={choices} chosen={list} onToggle={toggle} />
        </>
      ) : (
        <PictureChoices
          label={label}
          choices={choices}
          chosen={typeof value === 'string' ? [value] : []}
          onToggle={choose}
        />
      )
    // The first option has an empty value, which becomes undefined, so going back to it clears the
    // answer instead of storing an empty string.
    case 'dropdown':
      return (
        <select
          aria-label={label}
          value={readText(value, '')}
          onChange={(event) => onAnswer(event.target.value || undefined)}
          className={cn(answerFieldClass, 'h-13')}
        >
          <option value="">{shown.placeholder || '…'}</option>
          {choices.map(({ id, label: text }) => (
            <option key={id} value={id}>
              {text}
            </option>
          ))}
        </select>
      )
    // The stored answer is "Yes" or "No" in whatever language the form is read; only the words on
    // the buttons change.
    case 'yes_no':
      return (
        <div className="grid grid-cols-2 gap-3">
          {(['Yes', 'No'] as const).map((answer) => (
            <button
              key={answer}
              type="button"
              aria-pressed={value === answer}
              onClick={() => choose(answer)}
              className={cn(answerTileClass(value === answer), 'h-13')}
            >
              {answer === 'Yes' ? words.yes : words.no}
            </button>
          ))}
        </div>
      )
    // A single box whose answer is true or nothing: unticking it gives undefined, not false.
    case 'legal':
      return (
        <ChoiceList
          label={label}
          choices={[{ id: 'accepted', label: words.accept }]}
          chosen={value === true ? ['accepted'] : []}
          onToggle={() => onAnswer(value === true ? undefined : true)}
          isMultiple
        />
      )
    case 'rating':
    case 'scale':
    case 'nps': {
      // The labels at the ends are read from the shown question, since they are words, while the
      // points below come from the stored one.
      const own = shown.validation ?? {}
      // Stars get no words unless the author wrote some, while the number scales fall back to the
      // player's own at both ends. Because of ??, a label stored as an empty string stays empty
      // and does not bring back the usual word.
      const ends =
        type === 'rating'
          ? [own.startLabel, own.midLabel, own.endLabel]
          : [own.startLabel ?? words.notLikely, own.midLabel, own.endLabel ?? words.veryLikely]
      return (
        <PointScale
          label={label}
          points={pointsOf(question)}
          value={typeof value === 'number' ? value : undefined}
          onChoose={choose}
          ends={ends}
          look={type === 'rating' ? 'stars' : 'numbers'}
        />
      )
    }
    case 'ranking': {
      // Without an answer the options start in their own order, and value itself is left as it is.
      // Below, flatMap drops any stored id that no longer belongs to a choice.
      const order = list.length ? list : choices.map(({ id }) => id)
      return (
        <RankingList
          label={label}
          choices={order.flatMap((id) => choices.find((choice) => choice.id === id) ?? [])}
          onReorder={onAnswer}
        />
      )
    }
    case 'matrix':
      return (
        <MatrixChoice
          label={label}
          rows={matrixRowsOf(shown.validation)}
          columns={matrixColumnsOf(shown.validation)}
          value={readObject(value)}
          onChange={onAnswer}
        />
      )
    case 'signature':
      return (
        <SignaturePad
          value={readList(value) as Stroke[]}
          onChange={(strokes) => onAnswer(strokes)}
          words={words}
        />
      )
    // The answer is set only once onFile has resolved, so a failed upload leaves the old one in
    // place and rejects towards FileAnswer. The stored string is also the key into fileNames, so a
    // name appears only for files sent from this window. Without a limit of its own a question
    // takes 10 MB.
    case 'file_upload':
      return (
        <FileAnswer
          label={label}
          name={props.fileNames[readText(value, '')]}
          types={validation.allowedFileTypes}
          mostMB={validation.maxFileSizeMB ?? 10}
          words={{ choose: words.upload, tooLarge: words.tooLarge }}
          onFile={async (file) => onAnswer(await props.onFile(question, file))}
        />
      )
    case 'phone':
      return (
        <PhoneInput
          label={label}
          value={value as PhoneValue | undefined}
          onChange={onAnswer}
          placeholder={shown.placeholder ?? words.phone}
          isInvalid={Boolean(props.error)}
          {...validation}
        />
      )
    case 'contact_info':
      return <ContactFields {...props} />
    case 'address':
      return <AddressFields {...props} />
    case 'payment':
      return <PaymentStep {...props} />
    // While the field is empty it has no dir, so the hint runs with the form; from the first
    // letter on, "auto" follows what is typed.
    case 'long_text':
      return (
        <textarea
          aria-label={label}
          rows={4}
          maxLength={mostLetters}
          placeholder={shown.placeholder}
          dir={directionOf(value)}
          value={readText(value, '')}
          onChange={(event) => onAnswer(event.target.value)}
          className={cn(answerFieldClass, 'field-sizing-content block max-h-96 min-h-32 py-3')}
        />
      )
    // Also catches types that the switch does not know, which become a plain text field. An empty
    // placeholder gives way to the usual hint, if the type has one.
    default:
      return (
        <input
          {...(inputs[type] ?? inputs.short_text)}
          maxLength={mostLetters}
          aria-label={label}
          placeholder={shown.placeholder || usualHints[type]}
          dir={directionOf(value)}
          value={readText(value, '')}
          onChange={(event) => onAnswer(event.target.value)}
          className={cn(answerFieldClass, 'h-13')}
        />
      )
  }
}

/**
 * Autofill names of the HTML standard, shared by the contact and the address fields. A key that is
 * not listed leaves the attribute off.
 */
const completes: Record<string, string> = {
  first_name: 'given-name',
  last_name: 'family-name',
  email: 'email',
  company: 'organization',
  street: 'street-address',
  city: 'address-level2',
  region: 'address-level1',
  postalCode: 'postal-code',
  country: 'country-name',
}

/**
 * Keeps all its fields in one answer object, keyed by field, and draws only those marked visible.
 */
function ContactFields({ question, value, error, words, onAnswer }: AnswerProps) {
  const answer = readObject(value)
  const { validation = {} } = question
  // Copies the whole answer and replaces one part, because onAnswer does not merge. Changing email
  // to y in { first_name: 'Ada', email: 'x' } gives { first_name: 'Ada', email: 'y' }.
  const change = (key: string, part: unknown) => onAnswer({ ...answer, [key]: part })
  // Looks for a word in the message, whatever its case: "Email is required" marks the field
  // labelled "email". A field is marked only if the message contains its label, so the wording of
  // messages matters here.
  const isWrong = (word: string) => Boolean(error?.toLowerCase().includes(word.toLowerCase()))
  return (
    <div className="grid gap-4 @min-[40rem]/form:grid-cols-2">
      {contactFieldsOf(validation)
        .filter(({ visible }) => visible)
        .map(({ key, label, required }) => {
          // Found by key, not by label, so a reworded field still meets its usual counterpart and
          // the two labels can be compared.
          const usual = usualContactFields.find((field) => field.key === key)
          // A label that nobody has worded is the player's own, and speaks the visitor's language.
          const text = label === usual?.label ? fieldWord(key, words) : label
          return (
            <div key={key} className={cn(key === 'phone' && '@min-[40rem]/form:col-span-2')}>
              <p className="mb-1.5 text-base">
                {text}
                {required && <span aria-hidden> *</span>}
              </p>
              {key === 'phone' ? (
                <PhoneInput
                  label={text}
                  value={answer.phone as PhoneValue | undefined}
                  onChange={(phone) => change(key, phone)}
                  placeholder={fieldWord(key, words)}
                  isInvalid={isWrong('phone')}
                  {...validation}
                />
              ) : (
                <input
                  type={key === 'email' ? 'email' : 'text'}
                  maxLength={300}
                  autoComplete={completes[key]}
                  aria-label={text}
                  aria-invalid={isWrong(label) || undefined}
                  placeholder={fieldWord(key, words)}
                  dir={directionOf(answer[key])}
                  value={readText(answer[key], '')}
                  onChange={(event) => change(key, event.target.value)}
                  className={cn(answerFieldClass, 'h-12', isWrong(label) && 'border-destructive')}
                />
              )}
            </div>
          )
        })}
    </div>
  )
}

/**
 * Works like ContactFields on one object, but its fields are fixed: addressParts gives their
 * order, and each key also picks its word and its autofill name.
 */
function AddressFields({ value, words, onAnswer }: AnswerProps) {
  const answer = readObject(value)
  return (
    <div className="grid gap-3 @min-[40rem]/form:grid-cols-2">
      {addressParts.map((key) => (
        <input
          key={key}
          type="text"
          maxLength={300}
          autoComplete={completes[key]}
          aria-label={words[key]}
          placeholder={words[key]}
          dir={directionOf(answer[key])}
          value={readText(answer[key], '')}
          onChange={(event) => onAnswer({ ...answer, [key]: event.target.value })}
          className={cn(
            answerFieldClass,
            'h-12',
            key === 'street' && '@min-[40rem]/form:col-span-2',
          )}
        />
      ))}
    </div>
  )
}

/** "12.50" euros as the visitor's language writes them. */
const writePrice = (amount: string, currency: string, language: string | undefined) =>
  /^[A-Z]{3}$/.test(currency) && amount && Number.isFinite(Number(amount))
    ? new Intl.NumberFormat(language, { style: 'currency', currency }).format(Number(amount))
    : `${amount} ${currency}`

/** Names the amount, and leads to where its author takes money. Whether it came, nobody knows here. */
function PaymentStep({ question: { validation = {} }, words, language }: AnswerProps) {
  const { amount = '', currency = '', paymentUrl } = validation
  return (
    <div className="flex flex-wrap items-center gap-4 rounded-lg border bg-field p-4">
      <p className="font-semibold text-2xl tabular-nums">
        {writePrice(amount, currency, language)}
      </p>
      {paymentUrl && /^https:\/\//.test(paymentUrl) && (
        <a
          href={paymentUrl}
          target="_blank"
          rel="noreferrer noopener"
          className="ms-auto text-lg text-primary underline underline-offset-4"
        >
          {words.pay}
        </a>
      )}
    </div>
  )
}
