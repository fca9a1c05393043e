/*
 * Writes one update, shows how a reader will see it, and sends it to the chosen investors. The
 * draft is a stored value of its round, and the chosen ids are checked on each render against the
 * investors who have an address. Sending goes through the checks, then a confirmation, then the
 * capitra-letter function, and only after that is the draft reset and the history opened. The
 * preview and the last check fill in the letter here; what is sent is the text with its marks
 * still in it.
 */
import { useMemo } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { counted } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { fillLetter, letterProblem, mostLetters } from '#lib/fundraising/letters.ts'
import { type FundraiseInvestor, stageIndex } from '#lib/fundraising/records.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { useLetterValues } from '../letters/letterValues.ts'
import { InvestorChoice } from '../parts/InvestorChoice.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { NoInvestors } from '../relations/NoInvestors.tsx'

/**
 * Both the first text of a draft and what it returns to after sending. Double braces are marks to
 * be filled in for each reader, square brackets are hints for the writer to replace by hand.
 */
const outline = `Hi {{name}},

Here is what happened at {{company}} since our last update.

What went well
• [the best news]
• [a figure that grew]

What was hard
• [what you learnt]

Where you can help
• [an introduction, or advice]

Best,
{{sender}}`

/**
 * A label and the test that picks its investors. The second takes stage indexes 3 to 6: 6 is in, 7
 * is out. These are fixed numbers, unlike the first test, which looks up its stage by name, so a
 * change to the order of stages has to be checked here. Pressing a group replaces the choice and
 * does not add to it.
 */
const groups: [string, (investor: FundraiseInvestor) => boolean][] = [
  ['Those who invest', ({ stage }) => stageIndex(stage) >= stageIndex('committed')],
  ['Those in talks', ({ stage }) => stageIndex(stage) >= 3 && stageIndex(stage) < 7],
  ['Everybody', () => true],
]

/** One letter to many, kept among the round's updates. Half of one is there again after a look elsewhere. */
export default function ComposeUpdate() {
  const { workspaceId, activeRound, openInvestors, isSample, canEdit } = useFundraiseState()
  const { open } = useFrame()
  const values = useLetterValues()
  // Only investors with an address can be chosen, by group or one by one.
  const reachable = useMemo(() => openInvestors.filter(({ email }) => email), [openInvestors])
  // The round's id is in the storage key, so each round keeps a draft of its own. What comes out
  // of storage has no known shape, so every part is read with a fallback: no text gives the
  // outline, no recipients an empty list.
  const [draft, setDraft] = useStoredValue(`capitra-update-${activeRound.id}`, (stored) => {
    const { subject, text, to } = readObject(stored)
    return {
      subject: readText(subject, ''),
      text: readText(text, outline),
      to: readList(to).map(String),
    }
  })
  // A stored id may belong to somebody who has since lost their address or is no longer open. With
  // a, b and c in the draft and b without an address, this gives a and c, and the button, the
  // limit and the sending all count two.
  const to = draft.to.filter((id) => reachable.some((one) => one.id === id))
  // The preview is written for the first one chosen or, while nobody is, for the first who can be
  // reached. With nobody to reach there is no preview.
  const first = reachable.find(({ id }) => id === to[0]) ?? reachable[0]
  const preview = first && fillLetter(draft.text, first, values)

  // A returned object names the field its message belongs to. The choice of investors has no field
  // name here, so its messages go to the subject. The checks run before the confirmation, so
  // nobody agrees to a letter that is then refused.
  const send = async () => {
    if (!draft.subject.trim()) return { subject: 'What is it about?' }
    if (to.length === 0) return { subject: 'Choose who gets it.' }
    if (to.length > mostLetters) {
      return { subject: `An update goes to ${mostLetters} investors at most. Choose fewer.` }
    }
    // Subject and text are checked as one letter, filled in for the first reader. The link is
    // given a plain word for this check only; the preview uses the values as they are.
    const problem = letterProblem(
      fillLetter(`${draft.subject}\n${draft.text}`, first ?? { name: '' }, {
        ...values,
        link: 'link',
      }),
    )
    if (problem) return { text: problem }
    const agreed = await confirm({
      title: `Send this to ${counted(to.length, 'investor')}?`,
      description: 'Each gets a letter of their own, in your name.',
      confirmLabel: 'Send',
    })
    if (!agreed) return
    await write({
      run: async () => {
        // Takes the recipients still valid on this render, not the raw list of the draft.
        const { sent, leftOut } = await callFunction('capitra-letter', {
          workspaceId: workspaceId ?? '',
          investorIds: to,
          subject: draft.subject,
          text: draft.text,
          isUpdate: true,
        })
        // Counts what the function reports as sent, which can be fewer than were chosen; those
        // left out are named below the message.
        toast.success(`Your update is on its way to ${counted(sent, 'investor')}`, {
          description:
            leftOut.length > 0 ? `Can’t be written to: ${leftOut.join(', ')}` : undefined,
        })
      },
      changes: ['capitra_updates', 'capitra_letters', 'capitra_activities', 'capitra_investors'],
    })
    setDraft({ subject: '', text: outline, to: [] })
    open('updates/history')
  }

  // Asks for open investors, not for reachable ones. A round whose investors all lack an address
  // still shows the form, with the button disabled because nobody can be chosen.
  if (openInvestors.length === 0) {
    return <NoInvestors>Write to all of them at once here, each by name.</NoInvestors>
  }
  return (
    <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-[3fr_2fr]">
      <Card>
        <Form onSubmit={send} aria-label="New update">
          {isSample && (
            <Notice title="Samples get no mail">You can write here; nothing is sent.</Notice>
          )}
          <Field label="Subject" name="subject">
            <Input
              value={draft.subject}
              onChange={({ target }) => setDraft({ ...draft, subject: target.value })}
            />
          </Field>
          <Field
            label="Text"
            name="text"
            help="{{name}}, {{firm}} and {{link}}, which opens the data room, are filled in for each."
          >
            <Textarea
              rows={18}
              value={draft.text}
              onChange={({ target }) => setDraft({ ...draft, text: target.value })}
            />
          </Field>
          <div className="flex flex-wrap items-center gap-1.5">
            <span className="text-muted-foreground">Choose</span>
            {groups.map(([label, fits]) => (
              <Button
                key={label}
                variant="outline"
                size="sm"
                onClick={() =>
                  setDraft({ ...draft, to: reachable.filter(fits).map(({ id }) => id) })
                }
              >
                {label}
              </Button>
            ))}
          </div>
          <InvestorChoice
            label="Who gets it"
            investors={reachable}
            value={to}
            onChange={(ids) => setDraft({ ...draft, to: [...ids] })}
          />
          <Button type="submit" className="w-fit" disabled={isSample || !canEdit || !to.length}>
            Send to {counted(to.length, 'investor')}
          </Button>
        </Form>
      </Card>
      {preview && (
        <Card className="sticky top-0">
          <p className="text-muted-foreground text-xs">As {first?.name} will read it</p>
          <p className="mt-2 font-semibold">
            {fillLetter(draft.subject, first, values) || 'No subject yet'}
          </p>
          <p className="wrap-anywhere mt-3 whitespace-pre-wrap">{preview}</p>
        </Card>
      )}
    </div>
  )
}
