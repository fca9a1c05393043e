/*
 * Offers practice in four domains and, once one is picked, runs a round of questions in a dialog.
 * The chosen domain is the parent's one piece of state: setting it mounts Practice, clearing it
 * unmounts Practice and drops the round. Inside a round the list of given answers drives
 * everything, since its length picks the current item, numbers the title and decides when the
 * result replaces the questions. Nothing is stored, so a closed round leaves no trace.
 */
import { Brain, Grid3x3, Hash, MessageSquareQuote, RotateCcw } from 'lucide-react'
import { useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { cn } from '#core/ui/cn.ts'
import { Dialog, DialogBody, DialogFooter } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { generateIqItems } from '#lib/assessments/iqItems.ts'

const domains = [
  { domain: 'Pattern', icon: Grid3x3, description: 'Rows of numbers, and what comes next.' },
  { domain: 'Numerical', icon: Hash, description: 'Small sums with names for their numbers.' },
  {
    domain: 'Verbal',
    icon: MessageSquareQuote,
    description: 'What stands to one as to the other.',
  },
  { domain: 'Memory', icon: Brain, description: 'Numbers to remember for a moment.' },
]
/**
 * Shared by the cards, the generator call and the score, so that the promised number, the number
 * asked for and the total shown agree.
 */
const count = 10

/** Items to warm up with. What they come to is no IQ, which takes norms that nobody has here. */
export default function IQCenter() {
  const { open } = useFrame()
  const [domain, setDomain] = useState<string>()
  return (
    <>
      <Notice
        title="No IQ is shown here"
        actions={
          <Button size="sm" variant="outline" onClick={() => open('test-library')}>
            Reasoning tests
          </Button>
        }
      >
        A quotient compares somebody with thousands of others who took the same test under the same
        conditions. Without such norms there is no data, so these are for practice. To compare
        candidates, give all of them the same reasoning test.
      </Notice>
      <div className="@container">
        <div className="grid @2xl:grid-cols-2 gap-3">
          {domains.map(({ domain: name, icon: Icon, description }) => (
            <Card key={name} interactive className="relative flex items-center gap-4">
              <Icon aria-hidden className="size-6 text-primary" />
              <span>
                <button
                  type="button"
                  onClick={() => setDomain(name)}
                  className="font-medium after:absolute after:inset-0"
                >
                  {name}
                </button>
                <span className="block text-muted-foreground">{description}</span>
                <span className="text-muted-foreground text-xs">{count} Qs</span>
              </span>
            </Card>
          ))}
        </div>
      </div>
      {domain && <Practice domain={domain} onClose={() => setDomain(undefined)} />}
    </>
  )
}

function Practice({ domain, onClose }: { domain: string; onClose: () => void }) {
  // Passed as a function so that items are drawn once per mount. A plain call would run the
  // generator again on each render, with every answer given.
  const [items, setItems] = useState(() => generateIqItems(domain, count))
  // Holds option indexes in the order of the items: answers[2] belongs to items[2]. Entries are
  // only appended, so an answer cannot be taken back within a round.
  const [answers, setAnswers] = useState<number[]>([])
  // After three answers this is items[3], the fourth question. Past the last item it is undefined,
  // which is what switches the dialog to the result.
  const item = items[answers.length]
  // Compares positions, not option texts. The assertion holds because an answer is added only
  // while an item is on show, so there are never more answers than items.
  const right = answers.filter((answer, i) => items[i]!.correctIndex === answer).length
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={`${domain}: ${item ? `${answers.length + 1} of ${count}` : 'done'}`}
    >
      <DialogBody>
        {item ? (
          <>
            <p className="mb-4 font-medium text-lg">{item.text}</p>
            <div className="grid grid-cols-2 gap-2">
              {item.options.map((option, i) => (
                <Button
                  key={option}
                  variant="outline"
                  className="h-12 text-base"
                  onClick={() => setAnswers([...answers, i])}
                >
                  {option}
                </Button>
              ))}
            </div>
          </>
        ) : (
          <>
            <p className="mb-3 font-medium text-lg">
              {right} of {count} were right
            </p>
            <ol className="flex flex-col gap-1">
              {items.map(({ id, text, options, correctIndex }, i) => (
                <li
                  key={id}
                  className={cn(answers[i] === correctIndex ? 'text-success' : 'text-destructive')}
                >
                  {text} {options[correctIndex]}
                </li>
              ))}
            </ol>
          </>
        )}
      </DialogBody>
      {!item && (
        <DialogFooter>
          <Button
            onClick={() => {
              // Both must be reset: with new items but the old answers, the length would still
              // point past the end and the dialog would stay on the result.
              setItems(generateIqItems(domain, count))
              setAnswers([])
            }}
          >
            <RotateCcw aria-hidden /> Once more
          </Button>
        </DialogFooter>
      )}
    </Dialog>
  )
}
