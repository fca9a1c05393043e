/*
 * Holds the ready-made tests as plain data, built once when the module loads. Two label maps
 * define the groups, and their keys become the types that a test's department and market must fit,
 * so a misspelt group fails to compile. The questions come from the short helpers in written.ts,
 * which fill in type, points and options. From here the gallery filters the list, the grid and the
 * dialog show it, and copyReadyTest picks out the fields that go into a workspace. An edit here
 * changes what is offered and what later copies contain, not what has already been saved.
 */
import type { Difficulty, TestCategory } from '#lib/assessments/vocabulary.ts'
import type { QuestionDraft } from '../records/tests.ts'
import { agree, choose, code, inOrder, isTrue, number, write } from './written.ts'

/**
 * The keys are what tests store, and the values are what people read. The gallery turns each entry
 * into a filter chip in the order written here, after its own "All", so a new line gives a new
 * chip without further code. A label can be changed freely; renaming a key means changing each
 * test that uses it. A key without tests leads to the grid's "No tests found".
 */
export const departments = {
  engineering: 'Engineering',
  sales: 'Sales',
  marketing: 'Marketing',
  finance: 'Finance',
  support: 'Customer Support',
  hr: 'HR',
  design: 'Design',
  management: 'Management',
}
/**
 * Derived from the map, so that the labels and the allowed values can't drift apart. Removing a
 * key above turns each test that still names it into a type error.
 */
export type Department = keyof typeof departments

/**
 * A second grouping, independent of the departments: 'privacy' belongs to the department hr but to
 * the market compliance, and 'sql' to engineering but to data. The keys 'engineering' and 'sales'
 * occur in both maps, so for these two the compiler can't notice when a value meant for one field
 * is put into the other.
 */
export const marketCategories = {
  engineering: 'Engineering',
  cognitive: 'Cognitive',
  behavioral: 'Behavioral',
  leadership: 'Leadership',
  compliance: 'Compliance',
  sales: 'Sales',
  creative: 'Creative',
  data: 'Data & Analytics',
}
/**
 * Follows the keys of marketCategories in the same way as Department follows its map, so a new
 * category has to be added there before a test can name it.
 */
export type MarketCategory = keyof typeof marketCategories

/** A test that comes with the app. Whoever uses it gets a copy of their own. */
export interface ReadyTest {
  /**
   * Has to be unique in readyTests, since the grid uses it as the React key in its list and in the
   * highlighted row. It stays with the built-in test: copyReadyTest leaves it out and returns the
   * id that saveTest gives, so using 'sql' twice makes two saving calls and neither carries 'sql'
   * as its id.
   */
  id: string
  /**
   * Heading of the card and title of the dialog, and one of the texts that the gallery searches.
   * The copied test takes it over, and so does an assessment made by beginWith, so both start with
   * the same name.
   */
  title: string
  /**
   * Should end with its own full stop, because the dialog puts the duration right behind it as a
   * further sentence: “Balance sheet, accruals and cash.” is followed by a space and the 20
   * minutes. The card cuts it off after two lines, so what matters most belongs at the beginning.
   * It is searched, and it is copied to the test and to the assessment.
   */
  description: string
  /**
   * Comes from the vocabulary shared with other assessments and not from the maps above. Of the
   * three groupings it is the only one that goes along into the workspace. They needn't agree:
   * 'logic' has the category iq, the department engineering and the market cognitive.
   */
  category: TestCategory
  /**
   * A judgment about the whole test, set by hand and not worked out from its questions. It is
   * shown as a chip on the card and goes along into the copy.
   */
  difficulty: Difficulty
  /**
   * Minutes for the whole test, written by hand: adding or removing questions doesn't change it,
   * so it has to be looked at again when the list changes. The name keeps the spelling under which
   * copyReadyTest passes it to saveTest, so renaming it here means mapping it there.
   */
  duration_minutes: number
  /**
   * Searched by the gallery one by one next to title and description, so a word that appears in
   * neither can still lead to the test: 'frontend' is such a word for the JavaScript test. The
   * tags go along into the copy.
   */
  tags: string[]
  /**
   * Exactly one for each test, compared by equality in the gallery. A test therefore appears under
   * “All” and under one chip; one that suits two departments has to settle for one of them. It
   * isn't passed on to the copy.
   */
  department: Department
  /**
   * The group in marketCategories, chosen by subject and not by who hires: 'accounting' has the
   * department finance and the market compliance. Like the department, it sorts the built-in tests
   * only and isn't handed to saveTest.
   */
  market: MarketCategory
  /** Where to begin. */
  popular?: boolean
  /**
   * Shown in this order by the dialog and passed in this order to saveTest, while the settings of
   * the copy ask for randomizing. No total of points is stored; it follows from the helpers. The
   * JavaScript test has three choices and two true-or-false questions at 1 point each, a ranking
   * at 2 and a code task at 8, which makes 15. 'work-style' comes to 0, since each of its eight
   * statements carries no points. Within a test no two questions may have the same text, as the
   * dialog uses it as the key.
   */
  questions: QuestionDraft[]
}

/**
 * The outer array is read-only by type, but the tests inside are ordinary objects shared by
 * everything that imports them, so take copies before changing one. Numeric answers are typed in,
 * not calculated, and have to be worked out again when a question's numbers change. In
 * 'numerical', 80 raised by 25% is 100, and 20% less is 80 again; 6 people times 10 days, shared
 * by 4, gives 15 days. In 'sales', 3 deals need 15 offers, and 4 talks for each make 60. In
 * 'accounting', 12,000 over 5 years is 2,400 a year, which leaves 7,200 after two.
 */
export const readyTests: readonly ReadyTest[] = [
  {
    id: 'javascript',
    title: 'JavaScript Fundamentals',
    description: 'Values, scope, arrays and asynchronous code, as daily work needs them.',
    category: 'programming',
    difficulty: 'intermediate',
    duration_minutes: 25,
    tags: ['javascript', 'frontend'],
    department: 'engineering',
    market: 'engineering',
    popular: true,
    questions: [
      choose(
        'What does “typeof null” give?',
        '"object"',
        ['"null"', '"undefined"', 'It throws an error'],
        'A leftover of the first version that was never changed, since pages rely on it.',
      ),
      choose('Which of these makes a new array and leaves the old one as it is?', 'map', [
        'push',
        'reverse',
        'splice',
      ]),
      choose(
        'What is logged by: [1, 2, 3].map(n => n * 2).filter(n => n > 2).length',
        '2',
        ['1', '3', '6'],
        'The doubled values are 2, 4 and 6, and two of them are above 2.',
      ),
      isTrue(
        'A constant made with “const” that holds an object can still get new properties.',
        true,
        'The name can’t be given another value; the object itself can change.',
      ),
      isTrue('“await” can be used in any function.', false, 'Only in async ones, or in a module.'),
      inOrder(
        'In which order are these logged?\n\nsetTimeout(() => log("A"))\nPromise.resolve().then(() => log("B"))\nlog("C")',
        ['C', 'B', 'A'],
      ),
      code(
        'Write a function that gives the words of a text that occur more than once, each of them once, in the order in which they first occur. Letter case doesn’t count.',
        'javascript',
        'function repeatedWords(text) {\n  \n}\n',
        'function repeatedWords(text) {\n  const words = text.toLowerCase().match(/\\p{L}+/gu) ?? []\n  const seen = new Map()\n  for (const word of words) seen.set(word, (seen.get(word) ?? 0) + 1)\n  return [...seen].filter(([, count]) => count > 1).map(([word]) => word)\n}',
      ),
    ],
  },
  {
    id: 'sql',
    title: 'SQL for Analysts',
    description: 'Joins, groups and missing values, where most wrong reports come from.',
    category: 'programming',
    difficulty: 'intermediate',
    duration_minutes: 25,
    tags: ['sql', 'data'],
    department: 'engineering',
    market: 'data',
    popular: true,
    questions: [
      choose('Which join keeps customers who have no orders?', 'customers LEFT JOIN orders', [
        'customers INNER JOIN orders',
        'customers CROSS JOIN orders',
        'customers RIGHT JOIN orders',
      ]),
      choose('Where does a condition on a sum of each group belong?', 'HAVING', [
        'GROUP BY',
        'ORDER BY',
        'WHERE',
      ]),
      isTrue(
        '“WHERE price = NULL” finds the rows without a price.',
        false,
        'Nothing equals NULL, not even NULL. It takes IS NULL.',
      ),
      number('A table has 3 rows, another one 4. How many rows does their CROSS JOIN have?', 12),
      choose(
        'A column holds 10, 20 and NULL. What does AVG(column) give?',
        '15',
        ['10', '30', 'NULL'],
        'NULL is left out of the sum and of the count.',
      ),
      code(
        'The table orders has the columns customer_id, ordered_on and amount. Write a query that gives each customer’s latest order with its amount.',
        'sql',
        'SELECT\n',
        'SELECT DISTINCT ON (customer_id) customer_id, ordered_on, amount\nFROM orders\nORDER BY customer_id, ordered_on DESC\n-- or with ROW_NUMBER() OVER (PARTITION BY customer_id ORDER BY ordered_on DESC)',
      ),
    ],
  },
  {
    id: 'numerical',
    title: 'Numerical Reasoning',
    description: 'Percentages, ratios and tables. A calculator is allowed.',
    category: 'cognitive',
    difficulty: 'intermediate',
    duration_minutes: 20,
    tags: ['numbers', 'reasoning'],
    department: 'finance',
    market: 'cognitive',
    popular: true,
    questions: [
      number('A price of 80 is raised by 25% and then lowered by 20%. What is it now?', 80),
      number(
        'A team of 6 needs 10 days for a job. How many days would 4 people need at the same pace?',
        15,
      ),
      number('Of 250 people, 30 didn’t answer. How many percent answered?', 88),
      choose(
        'Sales were 400, 440 and 484 in three years. By how many percent did they grow each year?',
        '10%',
        ['11%', '20%', '21%'],
      ),
      number(
        'A mix has 3 parts of sand to 2 parts of cement. How many kilograms of sand are in 40 kilograms?',
        24,
      ),
      choose(
        'The mean of five numbers is 12. Four of them are 10, 11, 13 and 14. What is the fifth?',
        '12',
        ['11', '13', '15'],
      ),
      isTrue(
        'If a share falls by half, it has to rise by half to be where it was.',
        false,
        'It has to double.',
      ),
    ],
  },
  {
    id: 'logic',
    title: 'Logical Reasoning',
    description: 'What follows from what, and what only seems to.',
    category: 'iq',
    difficulty: 'intermediate',
    duration_minutes: 20,
    tags: ['logic', 'patterns'],
    department: 'engineering',
    market: 'cognitive',
    questions: [
      number('What comes next: 2, 6, 12, 20, 30, ?', 42, 'The steps grow by two each time.'),
      number('What comes next: 1, 1, 2, 3, 5, 8, ?', 13),
      isTrue('All managers read reports. Ida reads reports. So Ida is a manager.', false),
      isTrue('No drafts are public. This page is public. So it is no draft.', true),
      choose(
        'If it rains, the match is called off. The match took place. What follows?',
        'It didn’t rain',
        ['It rained', 'It may have rained', 'Nothing'],
      ),
      inOrder(
        'Ben is older than Cat. Ann is younger than Cat. Dan is older than Ben. Begin with the youngest.',
        ['Ann', 'Cat', 'Ben', 'Dan'],
      ),
      choose(
        'Five machines make five parts in five minutes. How long do 100 machines need for 100 parts?',
        '5 minutes',
        ['1 minute', '20 minutes', '100 minutes'],
      ),
    ],
  },
  {
    id: 'support',
    title: 'Customer Support: Difficult Moments',
    description: 'What to say when something went wrong, and what comes first.',
    category: 'situational_judgment',
    difficulty: 'beginner',
    duration_minutes: 25,
    tags: ['support', 'writing'],
    department: 'support',
    market: 'behavioral',
    popular: true,
    questions: [
      choose(
        'A customer writes angrily that an order is late. You don’t know yet why. What do you answer first?',
        'That you are sorry, and when you will write again with the reason',
        [
          'That the carrier is to blame',
          'That it will surely arrive tomorrow',
          'Nothing, until you know the reason',
        ],
      ),
      choose(
        'Somebody asks you to change the e-mail address of an account, from another address. What do you do?',
        'Ask them to prove that the account is theirs, as your rules say',
        [
          'Change it, since they know the account’s name',
          'Delete the account',
          'Refuse without a reason',
        ],
      ),
      inOrder('What comes first?', [
        'Many customers can’t sign in',
        'One customer was charged twice',
        'A customer asks how to change a picture',
        'A customer proposes a new colour',
      ]),
      write(
        'A parcel with a birthday present has got lost, and the birthday is tomorrow. Write the answer to the customer.',
        'Says sorry once and plainly, names what is done now and by when, offers a way out for tomorrow, promises nothing that may not hold.',
      ),
      isTrue('A refund is always the best answer to a complaint.', false),
    ],
  },
  {
    id: 'sales',
    title: 'Sales Conversations',
    description: 'Questions, objections and honest next steps.',
    category: 'role_specific',
    difficulty: 'intermediate',
    duration_minutes: 25,
    tags: ['sales', 'communication'],
    department: 'sales',
    market: 'sales',
    questions: [
      choose(
        'A prospect says: “It’s too expensive.” What do you do first?',
        'Ask what they compare it with',
        ['Offer a discount', 'Repeat what the product can do', 'End the conversation'],
      ),
      choose(
        'Which question tells most about a customer’s need?',
        'What happens today when this goes wrong?',
        ['Do you like our product?', 'Would you like to save money?', 'Shall I send a brochure?'],
      ),
      number(
        'You win one of five offers, and an offer needs four first talks. How many first talks lead to three deals?',
        60,
      ),
      isTrue(
        'A customer who doesn’t fit is better told so, even before the end of the quarter.',
        true,
      ),
      write(
        'Write a first message of no more than five sentences to the head of a warehouse whose parcels often arrive damaged.',
        'Speaks of their problem and not of us, is specific, short and honest, and ends with one small question.',
      ),
    ],
  },
  {
    id: 'accounting',
    title: 'Accounting Basics',
    description: 'Balance sheet, accruals and cash.',
    category: 'role_specific',
    difficulty: 'beginner',
    duration_minutes: 20,
    tags: ['accounting', 'finance'],
    department: 'finance',
    market: 'compliance',
    questions: [
      choose('What equals assets minus liabilities?', 'Equity', ['Cash', 'Profit', 'Revenue']),
      choose(
        'Rent for January is paid in December. What is it at the end of December?',
        'A prepaid expense',
        ['An accrued expense', 'An expense of December', 'Equity'],
      ),
      isTrue('A company can make a profit and run out of cash at the same time.', true),
      number(
        'A machine costs 12,000 and is written off evenly over 5 years. What is it worth in the books after 2 years?',
        7200,
      ),
      choose('Which of these lowers the profit of the year?', 'Depreciation', [
        'Buying a machine',
        'Paying back a loan',
        'Paying a dividend',
      ]),
    ],
  },
  {
    id: 'writing',
    title: 'Clear Writing',
    description: 'Short, exact and kind: texts that people understand at once.',
    category: 'language',
    difficulty: 'intermediate',
    duration_minutes: 30,
    tags: ['writing', 'english'],
    department: 'marketing',
    market: 'creative',
    questions: [
      choose('Which sentence says most clearly what to do?', 'Send the form by Friday.', [
        'It would be appreciated if the form could be sent in a timely manner.',
        'The sending of the form should be effected.',
        'Forms are to be considered for submission.',
      ]),
      choose('Which is right?', 'Its colour has changed.', [
        'It’s colour has changed.',
        'Its’ colour has changed.',
        'Its colour have changed.',
      ]),
      write(
        'Shorten this to one sentence: “Due to the fact that we are currently experiencing technical difficulties, it is unfortunately not possible for customers to make payments at this point in time.”',
        'Payments don’t work at the moment. (One plain sentence; saying when they will is better still.)',
        3,
      ),
      write(
        'Announce to customers that prices rise by 5% next month, in no more than 80 words.',
        'Says it in the first sentence, from when and by how much, gives an honest reason, and says what customers can do.',
      ),
    ],
  },
  {
    id: 'design',
    title: 'Interface Design Judgment',
    description: 'Hierarchy, forms and access for everybody.',
    category: 'role_specific',
    difficulty: 'intermediate',
    duration_minutes: 25,
    tags: ['design', 'accessibility'],
    department: 'design',
    market: 'creative',
    questions: [
      choose(
        'Where does a field’s label stand best in a long form?',
        'Above the field, always visible',
        ['Below the field', 'Inside the field, until one types', 'In a tooltip'],
      ),
      number(
        'What is the least contrast (x:1) that the common guidelines ask of normal text at level AA?',
        4.5,
      ),
      isTrue('Red and green alone are enough to tell a failure from a success.', false),
      inOrder('From the safest to the riskiest way to have people delete something', [
        'Delete, with a way to undo it',
        'Ask first, then delete for good',
        'Delete for good without a word',
      ]),
      write(
        'A page to sign up asks for twelve things, and half of the people leave it. What would you do first, and how would you know that it helped?',
        'Finds out where they leave; asks only for what is needed now; measures finished sign-ups before and after, and not clicks alone.',
      ),
    ],
  },
  {
    id: 'leadership',
    title: 'Leading a Team',
    description: 'Feedback, conflicts and decisions with too little time.',
    category: 'situational_judgment',
    difficulty: 'advanced',
    duration_minutes: 30,
    tags: ['leadership', 'management'],
    department: 'management',
    market: 'leadership',
    questions: [
      choose(
        'Two colleagues blame each other for a missed date. What do you do first?',
        'Talk with each alone, then with both about how it goes on',
        [
          'Decide who was right',
          'Tell the whole team about it',
          'Wait until it has settled by itself',
        ],
      ),
      choose(
        'Somebody who was always reliable has missed three dates. How do you begin?',
        'Say what you noticed, and ask how they are',
        [
          'Give their work to somebody else',
          'Remind them of their contract',
          'Say nothing for now',
        ],
      ),
      isTrue('Feedback that comes at once helps more than a yearly talk.', true),
      write(
        'Tell about a decision that you would make differently today. What did you change since then?',
        'Names a real decision and their own part in it, what it led to, and what they do differently now.',
      ),
      write(
        'Your team can finish only one of two promised projects. How do you decide, and whom do you tell what?',
        'Compares what each is worth and what a delay costs, asks those concerned, decides in time, and tells both sides openly.',
      ),
    ],
  },
  {
    id: 'work-style',
    title: 'How I Like to Work',
    description: 'No right or wrong answers: something to talk about in an interview.',
    category: 'personality',
    difficulty: 'beginner',
    duration_minutes: 10,
    tags: ['work style', 'interview'],
    department: 'hr',
    market: 'behavioral',
    questions: [
      agree('I like to finish one thing before I begin another.'),
      agree('I work best when I can plan my day myself.'),
      agree('I think best while I talk with others.'),
      agree('I like to know exactly what is expected.'),
      agree('Changes at short notice don’t bother me.'),
      agree('I say it when I disagree, also to my manager.'),
      agree('I would rather be exact than fast.'),
      agree('I like to help others with their work.'),
    ],
  },
  {
    id: 'privacy',
    title: 'Handling Personal Data',
    description: 'What everybody who works with customers’ data has to know.',
    category: 'role_specific',
    difficulty: 'beginner',
    duration_minutes: 15,
    tags: ['privacy', 'compliance'],
    department: 'hr',
    market: 'compliance',
    questions: [
      choose(
        'You sent a list of customers to the wrong person. What do you do?',
        'Tell whoever is responsible for data protection at once',
        [
          'Ask the person to delete it, and tell nobody',
          'Nothing, if it was a colleague',
          'Wait whether somebody complains',
        ],
      ),
      isTrue('Data that nobody needs any more may be kept in case they are useful later.', false),
      choose('Which of these is personal data?', 'An e-mail address with a name in it', [
        'The number of visitors in a month',
        'The opening hours of a shop',
        'The price of a product',
      ]),
      isTrue('A password may be passed on to a colleague who fills in for you.', false),
      choose(
        'A customer wants to know what is stored about them. What is right?',
        'They get it within the time that the law sets',
        [
          'They get it if they give a reason',
          'They have to pay for it first',
          'That is a secret of the company',
        ],
      ),
    ],
  },
  {
    id: 'spreadsheets',
    title: 'Spreadsheets at Work',
    description: 'Formulas, lookups and the mistakes that they hide.',
    category: 'software_skills',
    difficulty: 'beginner',
    duration_minutes: 20,
    tags: ['spreadsheets', 'office'],
    department: 'finance',
    market: 'data',
    questions: [
      choose(
        'What does the dollar sign in $A$1 do?',
        'The reference stays the same when the formula is copied',
        ['It turns the value into money', 'It locks the cell', 'It rounds the value'],
      ),
      choose('Which function counts the cells that meet a condition?', 'COUNTIF', [
        'COUNT',
        'SUM',
        'VLOOKUP',
      ]),
      number('A1 holds 4, A2 holds 6. What does =AVERAGE(A1:A2)*2 give?', 10),
      isTrue(
        'A hidden row is left out by SUM.',
        false,
        'SUM counts hidden rows; SUBTOTAL can leave them out.',
      ),
      choose(
        'A column of numbers comes to a sum of 0. What is the most likely reason?',
        'The numbers are stored as text',
        ['The column is too narrow', 'The file is too large', 'There are too many rows'],
      ),
    ],
  },
]
