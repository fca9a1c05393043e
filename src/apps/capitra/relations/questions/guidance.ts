/*
 * Holds starter entries for four registers: questions, objections, diligence requests and
 * personas. The first three are written as short rows of strings and mapped into records, so the
 * position of a string in its row decides which field it fills. The types leave out the id, since
 * these are not stored entries yet. Category, frequency, difficulty and readiness must be keys of
 * the look tables in questions.ts, but they are typed as plain strings, so a misspelt key passes
 * the type check. The questions come without an answer, so the question bank counts them as open.
 */
import type { DiligenceAnswer, InvestorPersona, InvestorQuestion, Objection } from './questions.ts'

// What nearly every investor asks. The answers are the founders' own.

export const usualQuestions: readonly Omit<InvestorQuestion, 'id'>[] = [
  ['How much do you raise, and what will it be spent on?', 'financials', 'very_common'],
  ['How long does the money last, and what is different by then?', 'financials', 'very_common'],
  ['What does it cost to win a customer, and when is that earned back?', 'financials', 'common'],
  ['How much revenue stays from one year to the next?', 'financials', 'very_common'],
  ['What do customers do the day before they buy from you?', 'product', 'common'],
  ['Which feature would they miss most?', 'product', 'occasional'],
  ['Why are you the ones to build this?', 'team', 'very_common'],
  ['Whom do you hire next, and why them?', 'team', 'common'],
  ['How many customers are there, counted one by one?', 'market', 'very_common'],
  ['Why now, and not three years ago?', 'market', 'common'],
  ['What is hard to copy in what you have built?', 'technology', 'common'],
  ['Where does your data come from, and who owns it?', 'technology', 'common'],
  ['Against whom do you lose, and why?', 'competition', 'very_common'],
  ['What would a large company have to do to end you?', 'competition', 'common'],
  ['Who sits on the board, and who decides when you disagree?', 'governance', 'occasional'],
].map(([question, category, frequency]) => ({
  question: question!,
  category: category!,
  frequency: frequency!,
}))

/**
 * Each row is objection, category, difficulty: the last one becomes { objection: 'Come back when
 * you have more revenue.', category: 'timing', difficulty: 'easy' }. The `!` marks only quiet the
 * type check, so a row that lacks its third string would give an undefined difficulty at run time.
 * Response and proof are left for the team to write.
 */
export const usualObjections: readonly Omit<Objection, 'id'>[] = [
  ['The market is too small.', 'market', 'medium'],
  ['A large company could build this in a quarter.', 'competition', 'hard'],
  ['You have no one who has sold to companies of this size.', 'team', 'medium'],
  ['Margins won’t hold once you grow.', 'financials', 'hard'],
  ['It is a feature and not a product.', 'product', 'medium'],
  ['Come back when you have more revenue.', 'timing', 'easy'],
].map(([objection, category, difficulty]) => ({
  objection: objection!,
  category: category!,
  difficulty: difficulty!,
}))

/**
 * Rows have two strings here, as readiness is 'pending' for all of them, the same as the initial
 * value in the form. The categories are keys of DD_CATEGORIES, which has 'financial' and
 * 'technical' where the questions above use 'financials' and 'technology'. A row moved between the
 * lists therefore needs its category changed.
 */
export const usualDiligence: readonly Omit<DiligenceAnswer, 'id'>[] = [
  ['Accounts of the last three years, and of this year by month', 'financial'],
  ['Revenue by customer and month', 'financial'],
  ['The financial model with its assumptions', 'financial'],
  ['Articles, shareholder agreements and every round’s documents', 'legal'],
  ['Contracts with the ten largest customers', 'legal'],
  ['Who owns what was developed, with assignments', 'technical'],
  ['Architecture, security tests and open-source licences', 'technical'],
  ['Organisation chart, contracts and option grants', 'team'],
  ['Three customers who take a call', 'market'],
  ['The cap table, fully diluted', 'governance'],
].map(([question, category]) => ({
  question: question!,
  category: category!,
  readiness: 'pending',
}))

/**
 * Written out as objects, since each entry holds four lists and has no category to look up. The
 * lists stand in the order of the boxes in Personas.tsx. There the name and the summary are each
 * cut to one line, so a long summary loses its end.
 */
export const usualPersonas: readonly Omit<InvestorPersona, 'id'>[] = [
  {
    name: 'The thesis investor',
    summary: 'Has written about your market and looks for the company that proves it.',
    motivations: ['Being right early', 'A name that others in the field follow'],
    questions: ['What do you know that others don’t?', 'Where is this in ten years?'],
    approach: ['Read what they wrote, and say where you disagree', 'Begin with the insight'],
    avoid: ['A general pitch', 'Agreeing with everything'],
  },
  {
    name: 'The numbers investor',
    summary: 'Decides by cohorts, margins and payback.',
    motivations: ['Growth that can be explained', 'No surprises in diligence'],
    questions: ['How do the oldest customers behave?', 'What happens at twice the spending?'],
    approach: ['Send the model before the meeting', 'Name the weak figure first'],
    avoid: ['Rounded figures', 'Charts without an axis'],
  },
  {
    name: 'The former founder',
    summary: 'Has built a company and invests in people.',
    motivations: ['Working with founders whom they like', 'Giving back what helped them'],
    questions: ['What was the worst month?', 'Whom did you let go, and how?'],
    approach: ['Tell it as it was', 'Ask for advice on one real problem'],
    avoid: ['Polished stories', 'Speaking of exits'],
  },
  {
    name: 'The strategic investor',
    summary: 'Invests for a large company, which may be a customer, partner or buyer.',
    motivations: ['Access to the technology', 'Knowing the market early'],
    questions: ['How does this fit with our products?', 'What would an exclusive deal look like?'],
    approach: ['Bring a pilot that helps both sides', 'Find the one who would use it'],
    avoid: ['Rights to buy the company first', 'Being their only customer reference'],
  },
]
