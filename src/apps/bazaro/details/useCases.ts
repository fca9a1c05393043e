/*
 * Keeps, under an item's id, a few short scenes of how somebody might use it, each with an icon, a
 * title, a description and perhaps the industries it suits. One small helper builds all of them
 * while the module loads, so the table is complete once it has been imported, and reading it is a
 * plain lookup with no call to make first. An id that isn't listed gives undefined, not an empty
 * list, and the reader has to allow for that. The scenes of an item keep the order in which they
 * are written. Nothing here changes the table afterwards.
 */
import {
  AppWindow,
  Banknote,
  BookOpen,
  Building2,
  CalendarDays,
  ChartColumn,
  ClipboardCheck,
  FileSignature,
  FileText,
  Handshake,
  Headset,
  Landmark,
  ListChecks,
  type LucideIcon,
  Mail,
  Megaphone,
  Package,
  Palette,
  PenLine,
  Receipt,
  Rocket,
  Scale,
  ShoppingCart,
  SpellCheck,
  Table2,
  Target,
  UserPlus,
  Users,
  Workflow,
} from 'lucide-react'

/**
 * One scene, ready to be shown. The table holds between one and four of them for each id it lists,
 * so a layout can't count on a fixed number. Its ids are wider than those of the features table in
 * itemContent.ts: each id there has scenes here, and 'gridmere-templates', 'fiscora-bank-feeds'
 * and 'heraldo-templates' have scenes without an entry there. Rename an id in both places
 * together, because a lookup under the old one gives undefined and raises no error.
 */
export interface UseCase {
  /**
   * The component itself, neither its name nor a finished element, so whoever renders the scene
   * chooses size and colour. A misspelled icon fails at compile time, as each is a named import.
   * The price is that a UseCase isn't plain data: sent through JSON, it would lose the icon. The
   * same icon serves many scenes, Users and CalendarDays among them, so it can't be used to
   * recognise one. The LucideIcon beside it in the import is a type and leaves nothing behind at
   * run time.
   */
  icon: LucideIcon
  /**
   * A short phrase without a full stop. Titles differ within the list of one item, which makes
   * them fit to tell its scenes apart; keep it so when adding one. Apostrophes are written as ’
   * here and in the descriptions, as in 'Monday’s partner meeting'. A straight one would end the
   * single-quoted string unless it were escaped.
   */
  title: string
  /**
   * One or two whole sentences, each closed with a full stop, unlike the title. It is plain text,
   * so markup written into it would have to be interpreted by whoever shows it. The compiler can't
   * tell it from the title, as both are strings: exchange the two in a call and it still compiles,
   * with the long text standing where the short one belongs.
   */
  description: string
  /**
   * Optional in the type, yet each scene built by the helper has it, if need be as an empty list.
   * To decide whether there is something to show, look at the length: an empty array counts as
   * true in a condition, so testing for the field alone would leave an empty row of labels. The
   * table names two at most for one scene. They are free strings without a fixed list behind them,
   * so code that groups by industry would take two spellings for two industries.
   */
  industries?: string[]
}

/**
 * Lets a scene be written as one call without field names. Whatever follows the description is
 * gathered into industries: 'The budget of the year' ends with 'Finance' and gets ['Finance'],
 * 'Everything in the store room' gets ['Retail', 'Workshops'], and 'An inbox that ends' gets []. A
 * description split by a comma would therefore compile, with its second half taken for an
 * industry. The helper has to stand above the table, which calls it while the module loads; a
 * const can't be used before its line has run. Despite its name it is a plain function and no
 * React hook.
 */
const use = (
  icon: LucideIcon,
  title: string,
  description: string,
  ...industries: string[]
): UseCase => ({ icon, title, description, industries })

/** What people do with an item, from the day on which they open it. */
export const useCases: Record<string, readonly UseCase[] | undefined> = {
  jotwell: [
    use(
      BookOpen,
      'A handbook that stays right',
      'How things are done here, in a tree of pages. Everybody mends what they find, and the history keeps what stood there.',
    ),
    use(
      ClipboardCheck,
      'Minutes with their tasks',
      'Write along in the meeting, name who does what, and find the tasks on one board afterwards.',
    ),
    use(
      Rocket,
      'From the idea to the plan',
      'Collect notes, questions and files on a page, and turn its table into a timeline once dates are known.',
      'Product',
      'Agencies',
    ),
  ],
  gridmere: [
    use(
      ChartColumn,
      'The budget of the year',
      'Plan by month, add up by formula, and show the board a dashboard that follows the rows.',
      'Finance',
    ),
    use(
      Target,
      'A list of customers to win',
      'Bring in a CSV, find duplicates, and have missing facts filled in row by row.',
      'Sales',
    ),
    use(
      Package,
      'Everything in the store room',
      'Typed columns refuse what can’t be right, and colours show what runs out.',
      'Retail',
      'Workshops',
    ),
  ],
  postara: [
    use(
      Mail,
      'An inbox that ends',
      'Archive what is done, put off what can wait, and make a task of what is work.',
    ),
    use(
      Users,
      'An assistant who answers',
      'Let a colleague look after your mailbox, without the letters that only you may see.',
    ),
  ],
  scrivana: [
    use(
      FileSignature,
      'An offer in an hour',
      'Begin with a template, fill in names and prices, and place the fields where it is signed.',
      'Agencies',
      'Trades',
    ),
    use(
      Scale,
      'A contract that two sides wrote',
      'Take in the other side’s Word file, comment on it, and compare the versions.',
      'Law',
    ),
    use(
      FileText,
      'Letters that look like yours',
      'One letterhead for all, with pages, headers and footers as they are printed.',
    ),
  ],
  sharewick: [
    use(
      Landmark,
      'Ready for the next round',
      'Know who owns what today, and see what a new investor changes for each of them.',
      'Start-ups',
    ),
    use(
      UserPlus,
      'Shares for the team',
      'Grant options with their vesting. Everyone sees in their own portal what they have earned.',
    ),
    use(
      Handshake,
      'What an exit brings to whom',
      'Work through preferences and conversions at any price, holder by holder.',
      'Funds',
    ),
  ],
  inkseal: [
    use(
      FileSignature,
      'Signed in the right order',
      'First the landlord, then the tenants, then the witness: each gets the agreement when it is their turn.',
      'Property',
    ),
    use(
      Users,
      'One agreement for fifty people',
      'Send the same template to a list, and see who hasn’t signed yet.',
      'HR',
    ),
    use(
      PenLine,
      'At the counter',
      'Hand over the tablet, and the customer signs in person.',
      'Retail',
    ),
  ],
  fiscora: [
    use(
      Receipt,
      'From the invoice to the payment',
      'Write it, send it, remind politely, and match it with what came in at the bank.',
      'Services',
    ),
    use(
      Banknote,
      'Payday',
      'Work out pay and taxes, write the payslips and the file for the bank, and post all of it.',
    ),
    use(
      Package,
      'Goods that come and go',
      'Orders, deliveries and stock in several warehouses, each valued in the books.',
      'Trade',
    ),
    use(
      ChartColumn,
      'The end of the quarter',
      'Close the period, and print the balance sheet, the result and the tax return.',
    ),
  ],
  heraldo: [
    use(
      Megaphone,
      'News once a month',
      'Write it from your own blocks, have a colleague approve it, and see who read it.',
      'Clubs',
      'Shops',
    ),
    use(
      Workflow,
      'A welcome that writes itself',
      'Who joins by your form gets three letters in two weeks, and none after leaving.',
    ),
    use(
      Mail,
      'Letters from your own system',
      'Confirmations and receipts, sent by your programs and counted here.',
      'Software',
    ),
  ],
  dealwright: [
    use(
      Target,
      'Every deal has a next step',
      'Move it along the pipeline, and see each morning whom to call.',
      'Sales',
    ),
    use(
      Users,
      'One customer, one story',
      'Mails, calls and meetings stand with the company, whoever took them.',
    ),
    use(
      ChartColumn,
      'What the quarter will bring',
      'Weigh deals by how likely they are, and find where they stop.',
    ),
  ],
  deckora: [
    use(
      Rocket,
      'A pitch by tomorrow',
      'Describe it, take the first draft, and finish it together with your team.',
      'Startups',
    ),
    use(
      ChartColumn,
      'The same report each quarter',
      'Keep it as a template, and change only the figures.',
    ),
    use(
      Users,
      'Feedback before the meeting',
      'Send a link. Customers read it on the phone and comment on each slide.',
    ),
  ],
  assistra: [
    use(
      Headset,
      'One inbox for the whole team',
      'Mails and questions from your website become tickets. Each has somebody who answers, and notes stay inside.',
      'Services',
      'Shops',
    ),
    use(
      BookOpen,
      'Answers that people find themselves',
      'Publish articles on a page of your own, and see which ones helped.',
    ),
    use(
      ClipboardCheck,
      'Deadlines that are kept',
      'Say how long customers may wait by priority, and hear of it before it is too late.',
    ),
  ],
  calendar: [
    use(
      Users,
      'Customers who find you',
      'They take an hour with whoever of your team is free, and nobody writes five letters about it.',
      'Sales',
    ),
    use(
      CalendarDays,
      'Interviews with two people',
      'Only hours that suit both are offered.',
      'People',
    ),
  ],
  capitra: [
    use(
      Users,
      'A round between two founders',
      'Each looks after their own investors, and both see the same sums, also from a train.',
    ),
    use(
      CalendarDays,
      'Nobody goes cold',
      'See each morning who should hear from you, with the letter begun.',
    ),
  ],
  purselo: [
    use(
      Users,
      'Monday’s partner meeting',
      'Go through the stages together. Everybody sees which deals wait, and for whom.',
      'Venture capital',
    ),
    use(
      CalendarDays,
      'Nothing is forgotten after a call',
      'Say when to come back to a founder, and it stands before you on that day.',
    ),
  ],
  slatewell: [
    use(
      Users,
      'Workshops from everywhere',
      'Everybody writes notes at once, sorts them together and sees where the others point.',
      'Consulting',
    ),
    use(
      Workflow,
      'Processes that people understand',
      'Draw the steps once. The arrows follow when you move them, and the frames become slides.',
    ),
  ],
  versalo: [
    use(
      FileText,
      'A program in ten languages',
      'Drop in its texts, translate what is new, and put the finished files back where they came from.',
      'Software',
    ),
    use(
      Users,
      'Outside translators',
      'Send them the texts in the form that their own tools read, and take in what they did.',
    ),
  ],
  meet: [
    use(
      Users,
      'The colleague who was away',
      'Reads what was decided, and hears the sentence that matters.',
    ),
  ],
  offerly: [
    use(
      Handshake,
      'An offer that people read',
      'Send a link in place of a file, and see which sections they stayed with before you call.',
      'Agencies',
      'Software',
    ),
    use(
      BookOpen,
      'A documentation for those who bought',
      'Write how it works in sections, and let a change appear on the day of the release.',
    ),
  ],
  pactora: [
    use(
      FileText,
      'Contracts in your own words',
      'Begin with a template, take in the clauses that fit, and have it approved before it leaves.',
      'Services',
    ),
    use(
      CalendarDays,
      'Ending them in time',
      'See which contracts renew themselves next, and hear of each before its notice period ends.',
    ),
  ],
  juriva: [
    use(
      CalendarDays,
      'No court date missed',
      'Enter each date as the court’s clock shows it, and hear of it in time.',
      'Services',
    ),
    use(
      Users,
      'Who is on the other side',
      'Name the parties of a new matter, and hear at once where one of them was a client.',
    ),
  ],
  examora: [
    use(
      ListChecks,
      'The same fair test for everyone',
      'Invite everybody who applies, and grade what they write without knowing whose it is.',
      'Agencies',
      'Software',
    ),
    use(
      CalendarDays,
      'Between two devices',
      'People begin on a phone and go on at a laptop, and no answer is lost on the way.',
    ),
  ],
  inquira: [
    use(
      ListChecks,
      'Ask your customers',
      'Publish a form as a link, in the languages that they speak, and read the answers as they arrive.',
      'Shops',
      'Services',
    ),
    use(
      Workflow,
      'Answers that set off work',
      'Let an answer write to somebody or reach another system, depending on what it says.',
    ),
  ],
  workstep: [
    use(
      ListChecks,
      'A project with a date',
      'Tasks on a board, a list or a timeline, and what has to be done before what.',
      'Agencies',
      'Construction',
    ),
    use(
      Users,
      'Who has room next week',
      'See the workload of each person before you promise anything.',
    ),
    use(
      CalendarDays,
      'Hours for the invoice',
      'Log time on tasks, and hand in the week as a sheet.',
    ),
  ],
  crewden: [
    use(
      UserPlus,
      'From the application to the first day',
      'Follow candidates, make the offer, and have everything ready when they arrive.',
    ),
    use(
      CalendarDays,
      'Time off without a spreadsheet',
      'People ask, whoever leads them decides, and the team sees who is away.',
    ),
    use(
      Building2,
      'The office itself',
      'Book desks and rooms, report what is broken, and know who is in the house.',
    ),
  ],
  suitery: [
    use(
      Target,
      'Goals for the quarter',
      'Set objectives with figures to reach, and check in on them each week.',
    ),
    use(Megaphone, 'News for everybody', 'Announce it once, to the whole organization.'),
    use(Users, 'Who is who', 'Teams with their leads, and a directory of everyone.'),
  ],
  proselo: [
    use(
      SpellCheck,
      'Before it goes out',
      'Check an offer or a newsletter where you write it, and take over what helps.',
    ),
    use(PenLine, 'The house’s own words', 'Say how names are spelled and which words you avoid.'),
  ],
  emblaro: [
    use(
      AppWindow,
      'Everything for a new website',
      'Make favicons in all sizes, and copy fonts and colours as a style sheet.',
    ),
    use(
      Palette,
      'A logo that works everywhere',
      'See it in one colour, on a shop window, and as people with another colour vision do.',
      'Design',
    ),
  ],
  glyphen: [
    use(
      Palette,
      'One set of icons for a product',
      'Choose from fifty thousand, colour them, and keep them together as a palette.',
      'Design',
      'Software',
    ),
  ],
  huewell: [
    use(
      Palette,
      'The suite in your colours',
      'Choose a look or build your own, and share it with colleagues as a file.',
    ),
  ],
  retrivo: [
    use(
      Building2,
      'Logos for a list of customers',
      'Enter their domains, and get the logos and colours in one archive.',
      'Sales',
      'Design',
    ),
  ],
  cubera: [
    use(
      PenLine,
      'An editor with what you use',
      'Put your favourite blocks first, and hide those that nobody needs.',
    ),
  ],
  choosel: [
    use(AppWindow, 'Your apps in your order', 'Sort them into folders, and open them by keyboard.'),
  ],
  runnel: [
    use(
      Workflow,
      'Think it through first',
      'Draw how an order goes through the house, and try it out with made-up data.',
    ),
  ],
  'gridmere-templates': [
    use(Table2, 'Begin with a filled table', 'Change the columns, and put your own rows in.'),
  ],
  'fiscora-bank-feeds': [
    use(Banknote, 'No more typing', 'Movements arrive by themselves, and wait to be matched.'),
  ],
  'heraldo-templates': [
    use(
      ShoppingCart,
      'An offer for the weekend',
      'Take a letter that is laid out, and write the words.',
    ),
  ],
}
