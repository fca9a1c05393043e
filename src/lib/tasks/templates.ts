/*
 * Holds the built-in templates for projects and tasks, and reads template data of unknown shape
 * into the same two forms. The built-in ones go through two small builders that fill in the fields
 * they have in common. The two readers never trust the shape of their input: they take field after
 * field, drop list entries without a usable name and put defaults where a value is missing.
 */
import { readFilled, readList, readObject, readText } from '#lib/read.ts'
import { statuses as known } from './task.ts'

/**
 * Strict comparison lets a value of any type be asked about, where includes on the typed list
 * would accept only the known statuses.
 */
const isStatus = (value: unknown) => known.some((status) => status === value)

export interface ProjectTemplateData {
  sections: string[]
  /** What a section stands for, by its name, where that doesn't say it. */
  statuses?: Record<string, string>
  /**
   * The section is given by its name, which has to be spelled as in the list of sections to match
   * it.
   */
  tasks: { title: string; section: string; priority: string }[]
}

export interface TaskTemplateData {
  title: string
  priority: string
  subtasks: string[]
}

interface SystemTemplate {
  name: string
  template_type: 'project' | 'task'
  description: string
  icon: string
  is_system: true
  template_data: ProjectTemplateData | TaskTemplateData
}

/**
 * Takes tasks as short rows and turns them into objects. Without a status map the key is left out
 * altogether, not set to undefined.
 */
const project = (
  name: string,
  icon: string,
  description: string,
  sections: string[],
  tasks: [title: string, section: string, priority: string][],
  statuses?: Record<string, string>,
): SystemTemplate => ({
  name,
  template_type: 'project',
  description,
  icon,
  is_system: true,
  template_data: {
    sections,
    tasks: tasks.map(([title, section, priority]) => ({ title, section, priority })),
    ...(statuses && { statuses }),
  },
})

/**
 * The template's name is also the title of the task made from it.
 */
const task = (
  name: string,
  icon: string,
  description: string,
  priority: string,
  subtasks: string[],
): SystemTemplate => ({
  name,
  template_type: 'task',
  description,
  icon,
  is_system: true,
  template_data: { title: name, priority, subtasks },
})

/**
 * Section names tie the parts of a project together, so renaming one means changing it in the
 * list, in the task rows and in the status map. Only "Bug Tracking" has such a map, for three of
 * its five sections.
 */
export const workstepSystemTemplates: readonly SystemTemplate[] = [
  project(
    'Sprint Planning',
    '🏃',
    'Agile sprint with backlog, in-progress, review, and done sections',
    ['Backlog', 'Sprint', 'In Progress', 'In Review', 'Done'],
    [
      ['Sprint planning meeting', 'Sprint', 'high'],
      ['Review previous sprint outcomes', 'Backlog', 'medium'],
      ['Define sprint goal', 'Sprint', 'high'],
      ['Sprint retrospective', 'Backlog', 'medium'],
    ],
  ),
  project(
    'Product Launch',
    '🚀',
    'End-to-end product launch checklist from ideation to launch day',
    ['Pre-Launch', 'Marketing', 'Development', 'QA', 'Launch Day', 'Post-Launch'],
    [
      ['Define launch goals and KPIs', 'Pre-Launch', 'urgent'],
      ['Create marketing materials', 'Marketing', 'high'],
      ['Prepare press release', 'Marketing', 'medium'],
      ['Feature freeze and code review', 'Development', 'urgent'],
      ['QA testing and bug fixes', 'QA', 'high'],
      ['Deploy to production', 'Launch Day', 'urgent'],
      ['Monitor analytics and feedback', 'Post-Launch', 'high'],
    ],
  ),
  project(
    'Client Onboarding',
    '🤝',
    'Structured client onboarding process with milestones',
    ['Welcome', 'Setup', 'Training', 'Handoff'],
    [
      ['Send welcome package', 'Welcome', 'high'],
      ['Schedule kickoff call', 'Welcome', 'high'],
      ['Account setup and configuration', 'Setup', 'urgent'],
      ['Conduct training sessions', 'Training', 'high'],
      ['Final review and handoff', 'Handoff', 'medium'],
    ],
  ),
  project(
    'Bug Tracking',
    '🐛',
    'Track and manage software bugs with triage workflow',
    ['Triage', 'To Fix', 'In Progress', 'Testing', 'Resolved'],
    [
      ['Setup bug report template', 'Triage', 'medium'],
      ['Define severity levels', 'Triage', 'high'],
    ],
    { 'To Fix': 'todo', Testing: 'in_review', Resolved: 'done' },
  ),
  task('Weekly Standup', '📋', 'Recurring weekly standup task with subtasks', 'medium', [
    "Review last week's progress",
    'Identify blockers',
    "Plan this week's priorities",
    'Update team on key metrics',
  ]),
  task('Design Review', '🎨', 'Design review checklist for new features', 'high', [
    'Review wireframes/mockups',
    'Check accessibility compliance',
    'Verify responsive design',
    'Approve final design',
    'Hand off to development',
  ]),
]

export function readProjectTemplate(data: unknown): ProjectTemplateData {
  const { sections, tasks, statuses } = readObject(data)
  // Returning an empty list from flatMap drops an entry without leaving a gap. Statuses outside
  // the known list go too: of Testing as "in_review" and Later as "someday", only Testing stays.
  // The map is present even when nothing is left in it.
  return {
    sections: readList(sections).flatMap((name) => readFilled(name) ?? []),
    statuses: Object.fromEntries(
      Object.entries(readObject(statuses)).filter(([, status]) => isStatus(status)),
    ) as Record<string, string>,
    tasks: readList(tasks).flatMap((each) => {
      const { title, section, priority } = readObject(each)
      const name = readFilled(title)
      // Only the title is essential. A task whose section isn't in the list is kept as it is, and
      // a priority isn't checked against the known ones.
      return name
        ? [{ title: name, section: readText(section, ''), priority: readText(priority, 'none') }]
        : []
    }),
  }
}

export function readTaskTemplate(data: unknown, name: string): TaskTemplateData {
  const { title, priority, subtasks } = readObject(data)
  // A subtask may be a text or an object with a title; an entry that yields neither is dropped.
  // The name passed in stands in for a missing title.
  return {
    title: readFilled(title) ?? name,
    priority: readFilled(priority) ?? 'none',
    subtasks: readList(subtasks).flatMap(
      (each) => readFilled(each) ?? readFilled(readObject(each).title) ?? [],
    ),
  }
}
