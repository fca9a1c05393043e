import type { Finding } from './issues.ts'

/** A slip that people make often, and that is one for certain wherever its pattern fits. */
interface Slip {
  pattern: RegExp
  /** With the pattern's groups, as `replace` takes it. */
  correction: string | ((words: string) => string)
  reason: string
  type?: Finding['type']
}

const capital = (words: string) => words[0]!.toUpperCase() + words.slice(1)
/** The beginning of a sentence. */
const first = String.raw`(?<=(?:^|[.!?]\s|\n)\s*)`
const stop = String.raw`(?=\s*(?:[.,;!?]|$)|\s(?:to|that)\b)`

const slips: Slip[] = [
  {
    pattern: /\b([Yy])our(?= welcome\b(?! (?:gift|pack|page|mail|letter|party|message|note)))/g,
    correction: '$1ou’re',
    reason: '“Your” tells whose it is; “you’re” is short for “you are”.',
  },
  {
    pattern: new RegExp(
      String.raw`\b([Ii])ts(?= (?:fine|important|great|clear|possible|likely|true|okay|ok|obvious)${stop})`,
      'g',
    ),
    correction: '$1t’s',
    reason: '“Its” tells whose it is; “it’s” is short for “it is”.',
  },
  {
    pattern: /\b(T|t|W|w)hats(?= (?:the|a|an|your|our|this|that|up|next|new|happening|why|it)\b)/g,
    correction: '$1hat’s',
    reason: 'Short for “is”, it takes an apostrophe.',
  },
  {
    pattern:
      /(?<=\b(?:know|see|ask|asked|wonder|sure|decide|decided|matter|question|unclear|check|tell|doubt|find out) )weather(?= (?:it|he|she|we|they|you|I|the|this|that|to|or)\b)/g,
    correction: 'whether',
    reason: '“Weather” is rain and sun; a choice takes “whether”.',
  },
  {
    pattern: /(?<=(?:n[’']t|\bnot) know )weather(?=\s*(?:[.,;?!]|$))/g,
    correction: 'whether',
    reason: '“Weather” is rain and sun; a choice takes “whether”.',
  },
  {
    pattern: /(?<=\b(?:[Hh]e|[Ss]he|[Ii]t) )don([’'])t\b/g,
    correction: 'doesn$1t',
    reason: 'One person or thing “doesn’t”; several “don’t”.',
  },
  {
    pattern:
      /(?<=\b(?:not|might|may|could|will|would|can|to) )loose(?= (?:the|our|your|my|their|his|her|money|a|an|it|them|this|any)\b)/g,
    correction: 'lose',
    reason: '“Loose” is the opposite of tight; what is gone, you “lose”.',
  },
  {
    pattern:
      /(?<=\b(?:is|are|was|were|it’s|it's|seems) )to(?= (?:expensive|big|late|early|much|many|high|difficult|complicated|risky|small|far|cheap)\b)/g,
    correction: 'too',
    reason: 'More than is good takes “too”.',
  },
  {
    pattern: /(?<=\b(?:[Pp]lease|to|will|can|could|would) )advice\b/g,
    correction: 'advise',
    reason: '“Advice” is what somebody gives; to give it is to “advise”.',
  },
  {
    pattern: /\b([Tt])here is(?= (?:many|several)\b)/g,
    correction: '$1here are',
    reason: 'Several things take “are”.',
  },
  {
    pattern: new RegExp(String.raw`${first}This are\b`, 'g'),
    correction: 'These are',
    reason: '“This” is one thing; several are “these”.',
  },
  {
    pattern: /(?<=\b[Tt]h(?:e|o)se [a-z]+s )(?:is|was|has)\b/g,
    correction: (word) => ({ is: 'are', was: 'were', has: 'have' })[word]!,
    reason: 'The verb must agree with several things.',
  },
  {
    pattern:
      /(?<=(?<!\bof )\b(?:[Tt]he|[Oo]ur|[Yy]our|[Tt]heir|[Aa]ll) (?:numbers|results|figures|people|documents|shares|costs|prices|terms|files|changes|reports|employees|customers|founders|investors) )was\b/g,
    correction: 'were',
    reason: 'The verb must agree with several things.',
  },
  {
    pattern: new RegExp(String.raw`(?<=${first}(?:I|He|She|We|They|You) )seen\b`, 'g'),
    correction: 'saw',
    reason: 'Without “have”, the past of “see” is “saw”.',
  },
  {
    pattern: new RegExp(
      String.raw`(?<=${first}(?:Everyone|Everybody|Nobody|Somebody|Someone) )have(?= (?:been|[a-z]+ed)\b)`,
      'g',
    ),
    correction: 'has',
    reason: 'Words such as “everyone” count as one person.',
  },
  {
    pattern:
      /\b(?:information|advice|equipment|furniture|software|homework|feedback|knowledge)s\b/gi,
    correction: (word) => word.slice(0, -1),
    reason: 'This word has no plural.',
  },
  {
    type: 'punctuation',
    pattern:
      /(?<=(?<!\b(?:etc|approx|incl|resp|max|min|vol|est|dept|inc|ltd|fig|corp|ext|art|sec|cf|vs|ca))(?<=[a-z]{3})[.!?] )[a-z]+(?=[ ,])/g,
    correction: capital,
    reason: 'A sentence begins with a capital letter.',
  },
]

/** The slips in an English text, each with its place. */
export function commonSlips(text: string): (Finding & { at: number })[] {
  // As the writer's own keyboard makes them.
  const apostrophe = text.includes('’') ? '’' : "'"
  return slips.flatMap(({ pattern, correction, reason, type = 'grammar' }) =>
    [...text.matchAll(pattern)].map((match) => {
      const [original] = match
      return {
        type,
        at: match.index,
        original,
        correction:
          typeof correction === 'string'
            ? correction.replace('$1', match[1] ?? '').replace('’', apostrophe)
            : correction(original),
        reason,
      }
    }),
  )
}
