/*
 * Holds the decks that come with the system, written as words and figures rather than as finished
 * slides. Nearly all go through `template`, which keeps the words and has `composeSlide` turn them
 * into slide plans in a theme, a style and perhaps a cover motif, the first time somebody reads
 * `slides`. The one called Minimal is laid out by hand with `words` and `topic` when the module
 * loads. The themes and small helpers stand above the list because it uses them while it is being
 * built, and a `const` can't be read before its line has run.
 */
import {
  type CoverMotif,
  composeSlide,
  type DeckStyle,
  type SlideItem,
  type SlideWords,
} from '../model/composeSlide.ts'
import { makeTextElement } from '../model/factories.ts'
import type { SlidePlan } from '../model/slide.ts'
import type { DeckTheme } from '../model/theme.ts'

/**
 * What the gallery needs to show and hand over a deck. The name is also the key of its card there,
 * so it must be unique in the list.
 */
export interface BuiltInTemplate {
  name: string
  description: string
  /**
   * Compared exactly with the value of the gallery's filter buttons. It is a plain string, so a
   * misspelled one compiles, and its template would then appear only under “all”.
   */
  category: string
  /**
   * Handed over together with the slides when the template is chosen. It has to be the theme the
   * slides were made with, or their colours and fonts would differ from those of the deck they
   * start.
   */
  theme: DeckTheme
  /**
   * May be a getter, as in `template`: destructuring or spreading such an object reads it, and
   * thereby composes the slides. The gallery filters by category first and destructures
   * afterwards, so templates that are filtered out aren't composed by it.
   */
  slides: readonly SlidePlan[]
}

/**
 * The five colours go by position: primary, secondary, accent, background, text. The tuple type
 * refuses four or six of them, but two that are swapped pass unnoticed, as all are strings. The
 * same holds for the two fonts, heading first. The gallery loads the fonts listed in `fonts.ts`,
 * so a name missing there isn't requested by it.
 */
const theme = (
  [primary, secondary, accent, background, text]: readonly [string, string, string, string, string],
  heading: string,
  body: string,
): DeckTheme => ({
  colors: { primary, secondary, accent, background, text },
  fonts: { heading, body },
})

/**
 * Used by Startup Pitch and Product Launch. They differ in style, “professional” and “bold”, but a
 * colour changed here changes both.
 */
const blue = theme(
  ['#2563EB', '#1E40AF', '#F59E0B', '#FFFFFF', '#0F172A'],
  'Plus Jakarta Sans',
  'Inter',
)
/**
 * Used by Portfolio in the “creative” style and by Company Introduction in the “professional” one.
 * The background is a shade off white, so white areas on it remain visible as areas, if only just.
 */
const violet = theme(
  ['#7C3AED', '#5B21B6', '#F59E0B', '#FAFAF9', '#1C1917'],
  'Outfit',
  'Source Sans 3',
)
/**
 * Used by Sales Deck alone, so it can be changed without a look at other templates.
 */
const green = theme(
  ['#047857', '#064E3B', '#F59E0B', '#FFFFFF', '#0B1F17'],
  'Montserrat',
  'Open Sans',
)
/**
 * Used by Quarterly Report and Investor Update. Heading and body share one font family here, so
 * size, weight and colour have to tell them apart.
 */
const navy = theme(
  ['#1D4ED8', '#172554', '#38BDF8', '#FFFFFF', '#0F172A'],
  'IBM Plex Sans',
  'IBM Plex Sans',
)
/**
 * The only dark theme: a nearly black background with light text, where the others have dark text
 * on a light ground. Event and Photo Story use it. Whatever is composed for a template must
 * therefore take its text colour from the theme; a fixed dark grey that reads well in the others
 * would hardly be seen here.
 */
const night = theme(
  ['#06B6D4', '#1E293B', '#A78BFA', '#0F172A', '#F1F5F9'],
  'Space Grotesk',
  'Inter',
)
/**
 * Used by Marketing Plan and Newsletter / Update, in the “creative” and the “professional” style.
 * Both change with it.
 */
const rose = theme(['#BE185D', '#831843', '#F59E0B', '#FFFBFD', '#2A0E1B'], 'Poppins', 'Nunito')
/**
 * Used by Workshop alone. Its heading font has serifs and its body font has none, so the two can't
 * be swapped without changing the character of the deck.
 */
const earth = theme(['#92400E', '#451A03', '#D97706', '#FFFBF2', '#292018'], 'Fraunces', 'Nunito')
/**
 * Used by Board Meeting alone. Secondary and text are the same colour, so the two can't be told
 * apart by colour in this theme. Amber as the accent is the one strong colour; the primary is a
 * muted grey-brown.
 */
const paper = theme(
  ['#57534E', '#1C1917', '#B45309', '#FAF7F2', '#1C1917'],
  'Playfair Display',
  'Lora',
)
/**
 * Used by Lesson and Project Kick-off, both “professional” but with different motifs, “tiles” and
 * “ripples”. One font family serves for headings and body.
 */
const sea = theme(['#0F766E', '#134E4A', '#F97316', '#FFFFFF', '#102A28'], 'Work Sans', 'Work Sans')
/**
 * Belongs to Minimal, the template laid out by hand. `words` takes its fonts from here and
 * `ground` its background, so those follow a change. The greys of the subtitle and of the topic
 * texts are written out where they are used and would have to be changed there. Primary and text
 * are the same colour.
 */
const plain = theme(
  ['#0F172A', '#334155', '#E2E8F0', '#FAFAFA', '#0F172A'],
  'Space Grotesk',
  'Inter',
)

/**
 * For items of a heading with or without text: a bullet gives only the title, a column gives both.
 * Without text the key is still there and holds undefined. `more` is spread last, so a title or
 * text in it would win over the arguments.
 */
const item = (title: string, text?: string, more: Partial<SlideItem> = {}): SlideItem => ({
  title,
  text,
  ...more,
})
/**
 * The value comes first and is text, so “3 of 4” or “€ 900” is possible, and so is the time of a
 * timeline: `figure('Week 1', 'Get to know')`. Nothing is calculated from the chart beside it. The
 * “+84%” in Startup Pitch fits its last two bars, 51 and 94, since 94 / 51 is about 1.84; whoever
 * changes the one has to change the other. Likewise “+11%” in Investor Update fits the step from
 * 76 to 84.
 */
const figure = (value: string, title: string, text?: string): SlideItem => ({ value, title, text })
/**
 * Callers give the bare icon name and the prefix is added here: “zap” becomes “lucide:zap”. With
 * the prefix in the argument it would stand there twice. The name is a plain string, so the
 * compiler doesn't notice an icon that doesn't exist. Unlike in `item` and `figure`, the text is
 * required.
 */
const drawn = (icon: string, title: string, text: string): SlideItem => ({
  icon: `lucide:${icon}`,
  title,
  text,
})
/**
 * Puts several short lines into the one text an item has: “Ten steps” and “One device” become a
 * single string with a line break between them. There is none at the end, and a single line comes
 * back unchanged, as with “Second location” in Board Meeting.
 */
const lines = (...all: string[]) => all.join('\n')

/** Samples say so, or somebody shows them to investors. */
const sample = 'Sample figures: put in your own'

/**
 * Turns the words of a deck into a template whose slides are composed on demand. `look` is used
 * twice, as the theme of the template and as the theme the slides are composed in, so the two
 * can't drift apart. The style and the motif go to `composeSlide` for every slide, not just for
 * the cover; where a template names no motif, undefined is passed on. Inside this function `words`
 * means the parameter, which hides the function of that name further below.
 */
const template = (
  name: string,
  description: string,
  category: string,
  look: DeckTheme,
  style: DeckStyle,
  words: readonly SlideWords[],
  motif?: CoverMotif,
): BuiltInTemplate => {
  // What this one template has composed so far, undefined until the first read. Each call of
  // `template` has its own, which lives as long as the module, so nothing is composed twice and
  // nothing is let go of.
  let slides: SlidePlan[] | undefined
  // Name, description, category and theme are plain values and cost nothing to read. That lets a
  // caller list or filter the templates without composing a slide.
  return {
    name,
    description,
    category,
    theme: look,
    // A getter, so loading the module composes none of these decks. It is evaluated when the
    // property is read, which a copy by spreading does as well; the copy then holds the finished
    // array instead of the getter.
    get slides() {
      // The first read composes the whole deck in the order of its words: the eight entries of
      // Startup Pitch become eight plans. Later reads get the same array with the same plans. The
      // gallery relies on that, as it remembers each drawing by its plan; new plans at every
      // render would have all the pictures prepared again. If composing throws, nothing is stored
      // and the next read tries once more.
      slides ??= words.map((each) => composeSlide(each, { theme: look, style, motif }))
      // This is the stored array itself, not a copy. Readonly guards it in the types only, so a
      // caller who changed it through a cast would change the template for everybody until the
      // page is loaded anew.
      return slides
    },
  }
}

/** Plain texts in the fonts of the plain theme, and nothing besides. */
const words = (
  size: number,
  [x, y, width, height]: readonly [number, number, number, number],
  text: string,
  more: { level?: 'h1' | 'h2'; color?: string },
) => {
  // A level makes the text a heading and therefore bold: the title with “h1” is, the subtitle
  // without a level isn't. `bold` stands after the spread and is always set, true or false, so the
  // weight depends on nothing but the level. The four numbers of the box are handed on in the
  // order x, y, width, height, with the size after the text.
  const element = makeTextElement(x, y, width, height, text, size, {
    ...more,
    bold: more.level !== undefined,
  })
  // Both heading levels get the heading font of the plain theme, “Space Grotesk”, and everything
  // else its body font, “Inter”. It is read from `plain` directly, so this function suits only
  // slides that go with that theme.
  const fontFamily = plain.fonts[more.level ? 'heading' : 'body']
  // The element and its style are both copied, because a spread reaches only one level deep.
  // Giving `style` as an object with nothing but the font would drop whatever else the factory had
  // put there. The font stands last and so replaces one that the factory may have set.
  return { ...element, style: { ...element.style, fontFamily } }
}
/**
 * One object that all five slides of Minimal share, so changing it in place would change the
 * ground of each. `as const` keeps the type of “solid” as that very word; otherwise it would widen
 * to string.
 */
const ground = { type: 'solid', value: plain.colors.background } as const
/**
 * One heading with one block of text below it, used for the three middle slides of Minimal. Both
 * boxes start at x 160 and are 1600 wide, so they end at 1760. The heading reaches from y 100 to
 * 180 and the text from 240 to 940, which leaves 60 between them; a heading that wraps into a
 * second line needs more than its 80 and would run into that gap. Each call makes new elements,
 * and only the ground is shared.
 */
const topic = (heading: string, body: string): SlidePlan => ({
  elements: [
    words(48, [160, 100, 1600, 80], heading, { level: 'h2' }),
    words(22, [160, 240, 1600, 700], body, { color: '#475569' }),
  ],
  background: ground,
})

/** Whole small decks to begin with. */
export const builtInTemplates: readonly BuiltInTemplate[] = [
  template(
    'Startup Pitch',
    'Problem, solution, market and team for a first round',
    'pitch',
    blue,
    'professional',
    [
      { kind: 'title', title: 'Your company', subtitle: 'What you do, in one sentence' },
      {
        kind: 'three-stats',
        title: 'The problem costs people time every day',
        subtitle: sample,
        items: [
          figure('6 h', 'lost each week', 'What people do by hand today'),
          figure('3 of 4', 'teams affected', 'Who has the problem'),
          figure('€ 900', 'a month', 'What it costs them'),
        ],
      },
      {
        kind: 'comparison',
        title: 'How it changes',
        items: [
          item(
            'Today',
            lines('Work by hand', 'Mistakes that nobody notices', 'Answers after days'),
          ),
          item('With us', lines('Done by itself', 'Checked at every step', 'Answers at once')),
        ],
      },
      {
        kind: 'icon-grid',
        title: 'What it does',
        items: [
          drawn('zap', 'Ready in a day', 'Connects with what people have'),
          drawn('shield', 'Safe', 'Data stays where it belongs'),
          drawn('users', 'For teams', 'Everybody sees the same'),
        ],
      },
      {
        kind: 'chart-focus',
        title: 'Customers come, and stay',
        subtitle: sample,
        chart: {
          type: 'bar',
          labels: ['Q1', 'Q2', 'Q3', 'Q4'],
          series: [{ label: 'Customers', values: [12, 28, 51, 94] }],
        },
        items: [figure('+84%', 'in the last quarter'), figure('96%', 'stay after a year')],
      },
      {
        kind: 'table-content',
        title: 'Why us',
        rows: [
          ['', 'We', 'Others', 'By hand'],
          ['Set up', 'One day', 'Three months', '–'],
          ['Price', 'Per team', 'Per person', 'Working hours'],
          ['Checks', 'At every step', 'At the end', 'None'],
        ],
      },
      {
        kind: 'timeline',
        title: 'What comes next',
        items: [
          figure('Spring', 'First product', 'For ten pilot customers'),
          figure('Summer', 'Second market', 'With a partner'),
          figure('Autumn', 'Team of twenty', 'Sales and support'),
          figure('Winter', 'Break-even', 'From running business'),
        ],
      },
      { kind: 'closing', title: 'Let’s build it together', subtitle: 'name@company.com' },
    ],
  ),
  template(
    'Sales Deck',
    'A customer’s problem, your answer and the price',
    'sales',
    green,
    'professional',
    [
      {
        kind: 'title',
        title: 'More time for what matters',
        subtitle: 'A proposal for Customer Ltd',
      },
      {
        kind: 'two-column',
        title: 'What we understood',
        items: [
          item(
            'Your goals',
            lines('Answer customers faster', 'Grow without hiring', 'Know what is going on'),
          ),
          item(
            'What stands in the way',
            lines(
              'Five systems for one order',
              'Reports that take days',
              'Knowledge in a few heads',
            ),
          ),
        ],
      },
      {
        kind: 'icon-grid',
        title: 'How we help',
        items: [
          drawn('layers', 'One place', 'Orders, customers and papers together'),
          drawn('clock', 'Half the time', 'What repeats runs by itself'),
          drawn('trending-up', 'Clear figures', 'Up to date each morning'),
          drawn('thumbs-up', 'People like it', 'Learned within an hour'),
        ],
      },
      {
        kind: 'quote',
        title: 'We answered customers the same day from the first week on.',
        subtitle: 'What a customer said: put in your own',
      },
      {
        kind: 'table-content',
        title: 'Three ways to begin',
        rows: [
          ['', 'Start', 'Team', 'Company'],
          ['People', 'Up to 5', 'Up to 50', 'Everybody'],
          ['Support', 'By mail', 'Within a day', 'In person'],
          ['A month', 'Your price', 'Your price', 'Your price'],
        ],
      },
      {
        kind: 'timeline',
        title: 'Running in four weeks',
        items: [
          figure('Week 1', 'Get to know'),
          figure('Week 2', 'Set up'),
          figure('Week 3', 'Try with one team'),
          figure('Week 4', 'Everybody'),
        ],
      },
      { kind: 'closing', title: 'Shall we begin?', subtitle: 'Your name, your number' },
    ],
    'slope',
  ),
  template(
    'Quarterly Report',
    'Structured report with metrics, analysis, and next steps',
    'report',
    navy,
    'professional',
    [
      { kind: 'title', title: 'Quarterly report', subtitle: 'Quarter, year and team' },
      {
        kind: 'three-stats',
        title: 'The quarter at a glance',
        subtitle: sample,
        items: [
          figure('€ 1.2 m', 'Revenue', '8% above plan'),
          figure('142', 'New customers', '23 more than last quarter'),
          figure('4.6', 'Satisfaction', 'Of five stars'),
        ],
      },
      {
        kind: 'chart-focus',
        title: 'Revenue grew each month',
        subtitle: sample,
        chart: {
          type: 'line',
          labels: ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'],
          series: [
            { label: 'Actual', values: [310, 335, 362, 380, 402, 431] },
            { label: 'Plan', values: [300, 320, 345, 370, 395, 415] },
          ],
        },
        items: [
          item('Above plan', 'In every month since January'),
          item('Why', 'Two large customers came earlier'),
        ],
      },
      {
        kind: 'two-column',
        title: 'What went well, and what didn’t',
        items: [
          item(
            'Went well',
            lines('New product on time', 'Fewer customers left', 'Support answers faster'),
          ),
          item('Needs work', lines('Hiring takes too long', 'Costs of delivery rose')),
        ],
      },
      {
        kind: 'table-content',
        title: 'Goals',
        rows: [
          ['Goal', 'Plan', 'Reached', 'Next quarter'],
          ['Revenue', '€ 1.1 m', '€ 1.2 m', '€ 1.3 m'],
          ['Customers', '120', '142', '150'],
          ['Team', '24', '21', '26'],
        ],
      },
      {
        kind: 'bullets',
        title: 'Next steps',
        items: [
          item('Fill three open positions'),
          item('Bring delivery costs below 12%'),
          item('Open the second market'),
          item('Ask customers again in May'),
        ],
      },
    ],
    'bars',
  ),
  {
    name: 'Minimal',
    description: 'Clean, distraction-free minimal presentation',
    category: 'minimal',
    theme: plain,
    slides: [
      {
        elements: [
          words(80, [160, 400, 1600, 100], 'Title', { level: 'h1' }),
          words(24, [160, 530, 1200, 50], 'Subtitle', { color: '#94A3B8' }),
        ],
        background: ground,
      },
      topic('First topic', 'What there is to say about it'),
      topic('Second topic', 'What there is to say about it'),
      topic('Summary', 'What people should remember'),
      {
        elements: [words(64, [160, 440, 1600, 80], 'Thank you', { level: 'h1' })],
        background: ground,
      },
    ],
  },
  template(
    'Lesson',
    'Goals, explanation, exercise and summary of one lesson',
    'education',
    sea,
    'professional',
    [
      { kind: 'title', title: 'What we learn today', subtitle: 'Subject and class' },
      {
        kind: 'bullets',
        title: 'After this lesson you can',
        items: [
          item('Explain the idea in your own words'),
          item('Tell two examples apart'),
          item('Use it in an exercise'),
        ],
      },
      {
        kind: 'full-image',
        title: 'Look closely',
        subtitle: 'What do you see? What is missing?',
        items: [{ text: 'A picture to talk about' }],
      },
      {
        kind: 'comparison',
        title: 'Two things that look alike',
        items: [
          item('The one', lines('How to know it', 'Where it occurs')),
          item('The other', lines('How to know it', 'Where it occurs')),
        ],
      },
      {
        kind: 'timeline',
        title: 'Step by step',
        items: [
          figure('1', 'Read'),
          figure('2', 'Try'),
          figure('3', 'Compare'),
          figure('4', 'Explain'),
        ],
      },
      { kind: 'section', title: 'Your turn', subtitle: 'Ten minutes, in pairs' },
      {
        kind: 'bullets',
        title: 'What to remember',
        items: [
          item('The idea in one sentence'),
          item('The example that helps'),
          item('What comes next time'),
        ],
      },
    ],
    'tiles',
  ),
  template('Portfolio', 'Your work in large pictures', 'creative', violet, 'creative', [
    { kind: 'title', title: 'Selected work', subtitle: 'Your name' },
    {
      kind: 'full-image',
      title: 'A project',
      subtitle: 'For whom, and what it changed',
      items: [{ text: 'Picture of the project' }],
    },
    {
      kind: 'full-image',
      title: 'Another project',
      subtitle: 'For whom, and what it changed',
      items: [{ text: 'Picture of the project' }],
    },
    {
      kind: 'icon-grid',
      title: 'What I do',
      items: [
        drawn('palette', 'Design', 'Brands that people know again'),
        drawn('camera', 'Pictures', 'Of people and places'),
        drawn('pen-tool', 'Words', 'Short ones'),
      ],
    },
    { kind: 'quote', title: 'Good design is what nobody has to explain.', subtitle: 'How I work' },
    { kind: 'closing', title: 'Say hello', subtitle: 'name@studio.com' },
  ]),
  template(
    'Marketing Plan',
    'Audience, channels, budget and calendar',
    'marketing',
    rose,
    'creative',
    [
      { kind: 'title', title: 'Marketing plan', subtitle: 'Product and year' },
      {
        kind: 'icon-grid',
        title: 'Whom we want to reach',
        items: [
          drawn('user', 'Those who decide', 'Want less risk'),
          drawn('users', 'Those who use it', 'Want less work'),
          drawn('star', 'Those who tell others', 'Want to be first'),
        ],
      },
      {
        kind: 'two-column',
        title: 'What we say',
        items: [
          item('Message', 'One sentence that people remember'),
          item('Proof', lines('A figure', 'A customer', 'A comparison')),
        ],
      },
      {
        kind: 'chart-focus',
        title: 'Where the budget goes',
        subtitle: sample,
        chart: {
          type: 'bar',
          labels: ['Events', 'Search', 'Social', 'Content'],
          series: [{ label: '% of the budget', values: [35, 25, 22, 18] }],
        },
        items: [item('Events first', 'That is where customers came from last year')],
      },
      {
        kind: 'timeline',
        title: 'The year',
        items: [
          figure('March', 'Spring fair'),
          figure('May', 'New website'),
          figure('September', 'Campaign'),
          figure('November', 'Customer day'),
        ],
      },
      {
        kind: 'table-content',
        title: 'How we know that it works',
        rows: [
          ['Goal', 'Today', 'End of the year'],
          ['Visitors a month', 'Your figure', 'Your goal'],
          ['Enquiries', 'Your figure', 'Your goal'],
          ['New customers', 'Your figure', 'Your goal'],
        ],
      },
    ],
  ),
  template(
    'Event',
    'Programme, speakers and all that guests need',
    'event',
    night,
    'professional',
    [
      { kind: 'title', title: 'Welcome', subtitle: 'Event, place and date' },
      {
        kind: 'timeline',
        title: 'The day',
        items: [
          figure('09:00', 'Coffee'),
          figure('10:00', 'Talks'),
          figure('12:30', 'Lunch'),
          figure('14:00', 'Workshops'),
          figure('17:00', 'Drinks'),
        ],
      },
      {
        kind: 'icon-grid',
        title: 'Good to know',
        items: [
          drawn('wifi', 'Network', 'Name and password'),
          drawn('map-pin', 'Rooms', 'Talks below, workshops above'),
          drawn('clock', 'On time', 'Doors close when talks begin'),
          drawn('smile', 'Questions', 'Ask anybody with a badge'),
        ],
      },
      { kind: 'section', title: 'First talk', subtitle: 'Speaker and subject' },
      { kind: 'section', title: 'Break', subtitle: 'We go on at 14:00' },
      { kind: 'closing', title: 'Thank you for coming', subtitle: 'See you next year' },
    ],
    'ripples',
  ),
  template(
    'Product Launch',
    'A new product, what it does and when it comes',
    'marketing',
    blue,
    'bold',
    [
      { kind: 'title', title: 'Meet the new one', subtitle: 'Product name' },
      {
        kind: 'full-image',
        title: 'Made for every day',
        subtitle: 'What people see first',
        items: [{ text: 'Picture of the product' }],
      },
      {
        kind: 'icon-grid',
        title: 'What is new',
        items: [
          drawn('zap', 'Faster', 'Starts at once'),
          drawn('heart', 'Simpler', 'Half the steps'),
          drawn('globe', 'Everywhere', 'On all devices'),
        ],
      },
      {
        kind: 'comparison',
        title: 'Before and now',
        items: [
          item('Before', lines('Ten steps', 'One device')),
          item('Now', lines('Three steps', 'Wherever you are')),
        ],
      },
      {
        kind: 'table-content',
        title: 'Prices',
        rows: [
          ['', 'One', 'Family'],
          ['A month', 'Your price', 'Your price'],
          ['A year', 'Your price', 'Your price'],
        ],
      },
      { kind: 'closing', title: 'From Monday on', subtitle: 'Where to get it' },
    ],
  ),
  template(
    'Board Meeting',
    'Results, decisions and risks for the board',
    'report',
    paper,
    'minimal',
    [
      { kind: 'title', title: 'Board meeting', subtitle: 'Company and date' },
      {
        kind: 'bullets',
        title: 'Agenda',
        items: [item('Results'), item('Outlook'), item('Risks'), item('Decisions')],
      },
      {
        kind: 'three-stats',
        title: 'Results',
        subtitle: sample,
        items: [
          figure('€ 4.8 m', 'Revenue', 'This year so far'),
          figure('18%', 'Margin', 'Two points up'),
          figure('14', 'Months of cash', 'At today’s pace'),
        ],
      },
      {
        kind: 'chart-focus',
        title: 'Cash',
        subtitle: sample,
        chart: {
          type: 'area',
          labels: ['Q1', 'Q2', 'Q3', 'Q4'],
          series: [{ label: 'Cash', values: [5.2, 4.7, 4.4, 4.3] }],
        },
      },
      {
        kind: 'table-content',
        title: 'Risks',
        rows: [
          ['Risk', 'How likely', 'What we do'],
          ['A large customer leaves', 'Low', 'Renewal talks since May'],
          ['Hiring takes longer', 'Medium', 'Second agency'],
          ['Prices of suppliers', 'High', 'Fixed until next year'],
        ],
      },
      {
        kind: 'two-column',
        title: 'Decisions we ask for',
        items: [
          item('To approve', lines('Budget for next year', 'New option pool')),
          item('To discuss', lines('Second location')),
        ],
      },
    ],
  ),
  template(
    'Project Kick-off',
    'Goal, people, plan and rules of a new project',
    'report',
    sea,
    'professional',
    [
      { kind: 'title', title: 'Let’s begin', subtitle: 'Name of the project' },
      {
        kind: 'two-column',
        title: 'Why we do it',
        items: [
          item('The goal', 'What is different when we are done'),
          item('Not part of it', lines('What others do', 'What can wait')),
        ],
      },
      {
        kind: 'icon-grid',
        title: 'Who does what',
        items: [
          drawn('target', 'Lead', 'Decides and clears the way'),
          drawn('palette', 'Design', 'Asks people, tries things'),
          drawn('code-2', 'Development', 'Builds and tests'),
          drawn('mail', 'Communication', 'Tells everybody else'),
        ],
      },
      {
        kind: 'timeline',
        title: 'Milestones',
        items: [
          figure('Week 2', 'Concept'),
          figure('Week 6', 'First version'),
          figure('Week 9', 'Test with users'),
          figure('Week 12', 'Done'),
        ],
      },
      {
        kind: 'bullets',
        title: 'How we work',
        items: [
          item('Fifteen minutes each morning'),
          item('Decisions are written down'),
          item('Bad news first'),
        ],
      },
    ],
    'ripples',
  ),
  template('Investor Update', 'Figures, news and what you need help with', 'pitch', navy, 'bold', [
    { kind: 'title', title: 'Investor update', subtitle: 'Company and month' },
    {
      kind: 'three-stats',
      title: 'Where we are',
      subtitle: sample,
      items: [
        figure('€ 84 k', 'Monthly revenue'),
        figure('+11%', 'Since last month'),
        figure('16', 'Months of cash'),
      ],
    },
    {
      kind: 'chart-focus',
      title: 'Revenue',
      subtitle: sample,
      chart: {
        type: 'bar',
        labels: ['Jan', 'Feb', 'Mar', 'Apr', 'May'],
        series: [{ label: 'Revenue in k€', values: [52, 58, 67, 76, 84] }],
      },
    },
    {
      kind: 'two-column',
      title: 'News',
      items: [
        item('Good', lines('First customer in a new market', 'Head of Sales has begun')),
        item('Less good', lines('A release came late')),
      ],
    },
    {
      kind: 'bullets',
      title: 'How you can help',
      items: [
        item('Introductions to retailers'),
        item('A candidate for finance'),
        item('Ten minutes on pricing'),
      ],
    },
  ]),
  template(
    'Workshop',
    'Questions, tasks and breaks for a day of work together',
    'education',
    earth,
    'creative',
    [
      { kind: 'title', title: 'Thinking together', subtitle: 'Workshop and date' },
      {
        kind: 'timeline',
        title: 'Our day',
        items: [
          figure('1', 'Arrive'),
          figure('2', 'Collect'),
          figure('3', 'Sort'),
          figure('4', 'Decide'),
        ],
      },
      {
        kind: 'bullets',
        title: 'Rules',
        items: [
          item('Every thought counts'),
          item('Short notes, large letters'),
          item('Phones stay in the bag'),
        ],
      },
      {
        kind: 'quote',
        title: 'What would we do if we could begin again?',
        subtitle: 'Ten minutes alone, then together',
      },
      {
        kind: 'comparison',
        title: 'Sort your notes',
        items: [item('We can change it', 'Put them here'), item('We can’t', 'Let them go')],
      },
      {
        kind: 'closing',
        title: 'Who does what until when?',
        subtitle: 'Nobody leaves without a date',
      },
    ],
  ),
  template(
    'Company Introduction',
    'Who you are, what you do and for whom',
    'sales',
    violet,
    'professional',
    [
      { kind: 'title', title: 'Nice to meet you', subtitle: 'Your company' },
      {
        kind: 'full-image',
        title: 'Who we are',
        subtitle: 'Where you come from, and what drives you',
        items: [{ text: 'Picture of the team' }],
      },
      {
        kind: 'three-stats',
        title: 'In figures',
        subtitle: sample,
        items: [figure('2015', 'founded'), figure('60', 'colleagues'), figure('400', 'customers')],
      },
      {
        kind: 'icon-grid',
        title: 'What we do',
        items: [
          drawn('lightbulb', 'Advice', 'Before anything is built'),
          drawn('package', 'Products', 'That last'),
          drawn('phone', 'Service', 'By people, not machines'),
        ],
      },
      {
        kind: 'quote',
        title: 'They did what they said, on the day they said.',
        subtitle: 'What a customer said: put in your own',
      },
      { kind: 'closing', title: 'What can we do for you?', subtitle: 'name@company.com' },
    ],
    'slope',
  ),
  template('Photo Story', 'A few words and many pictures', 'creative', night, 'minimal', [
    { kind: 'title', title: 'A journey', subtitle: 'Where and when' },
    {
      kind: 'full-image',
      title: 'The first day',
      subtitle: 'What you remember',
      items: [{ text: 'Your picture' }],
    },
    {
      kind: 'full-image',
      title: 'On the way',
      subtitle: 'Whom you met',
      items: [{ text: 'Your picture' }],
    },
    { kind: 'quote', title: 'The best part wasn’t on any map.', subtitle: 'Your words' },
    {
      kind: 'full-image',
      title: 'Home again',
      subtitle: 'What stays',
      items: [{ text: 'Your picture' }],
    },
  ]),
  template(
    'Newsletter / Update',
    'Team updates, company news, and monthly digest',
    'report',
    rose,
    'professional',
    [
      { kind: 'title', title: 'What happened this month', subtitle: 'Month and team' },
      {
        kind: 'icon-grid',
        title: 'News',
        items: [
          drawn('rocket', 'Released', 'What customers have now'),
          drawn('users', 'New colleagues', 'Who has begun, and where'),
          drawn('award', 'Well done', 'Who deserves applause'),
          drawn('calendar', 'Dates', 'What comes next month'),
        ],
      },
      {
        kind: 'three-stats',
        title: 'Figures of the month',
        subtitle: sample,
        items: [
          figure('38', 'New customers'),
          figure('4.7', 'Satisfaction'),
          figure('12', 'Ideas from the team'),
        ],
      },
      {
        kind: 'two-column',
        title: 'From the teams',
        items: [
          item('Product', 'What they are working on'),
          item('Sales', 'What customers ask for'),
        ],
      },
      { kind: 'closing', title: 'Until next month', subtitle: 'Who to tell your news' },
    ],
    'tiles',
  ),
]
