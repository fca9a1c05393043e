/*
 * Checks the organisation rules that the database itself enforces, by acting through the clients
 * of different users. Setup makes one workspace and one organisation in it: ann is its admin, lee
 * leads a team, max is a plain member, and eve belongs to the workspace alone. The tests share
 * this state and run in order, so what one leaves behind is there for the next. A refused write
 * shows up either as an error code or, where row rules hide the row, as an empty result without an
 * error.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  openTestBackend,
  type TestBackend,
  type TestUser,
} from '../../../../tests/ground/backend.ts'

let backend: TestBackend
let ann: TestUser
let lead: TestUser
let member: TestUser
let outsider: TestUser
let workspaceId: string
let organizationId: string
/**
 * Team ids by name: "own" is the team lee is placed in, "other" the one he isn't.
 */
const teams: Record<string, string> = {}

/**
 * Goes the full way of an invitation by ann and an answer by the invited user, so the roles and
 * the log entries come about as they do in the app.
 */
const join = async (who: TestUser, role: string) => {
  const { data } = await ann.client.rpc('invite_to_organization', {
    p_organization_id: organizationId,
    p_email: who.email,
    p_role: role,
  })
  const { id } = data as { id: string }
  const answer = { p_id: id, p_accept: true }
  // A refused answer fails the setup here, and not later in a test that counts on the role.
  expect((await who.client.rpc('answer_organization_invitation', answer)).error).toBeNull()
}

beforeAll(async () => {
  backend = await openTestBackend()
  for (const name of ['root', 'ann', 'lee', 'max', 'eve']) {
    const user = await backend.user(name)
    if (name === 'ann') ann = user
    if (name === 'lee') lead = user
    if (name === 'max') member = user
    if (name === 'eve') outsider = user
  }
  // The workspace roles differ from those in the organisation: max is only a viewer, and eve is an
  // editor without any place in the organisation.
  workspaceId = await backend.workspace(ann, [
    [lead, 'editor'],
    [member, 'viewer'],
    [outsider, 'editor'],
  ])
  // Whoever creates an organisation becomes its admin, which the invitations below depend on.
  const { data } = await ann.client.rpc('create_organization', {
    p_workspace_id: workspaceId,
    p_name: 'Northwind',
  })
  organizationId = data!
  await join(lead, 'team_lead')
  await join(member, 'member')
  for (const name of ['own', 'other']) {
    const row = { organization_id: organizationId, name }
    const team = await ann.client.from('organization_teams').insert(row).select('id').single()
    teams[name] = team.data!.id
  }
  // This one place is what makes "own" lee's team. Max is in no team at all.
  const place = { organization_id: organizationId, team_id: teams.own!, user_id: lead.id }
  expect((await ann.client.from('team_members').insert(place)).error).toBeNull()
})
afterAll(() => backend.close())

/**
 * The values come last and can override the defaults. The answer is returned with its error and
 * nothing is thrown, so a test can look at a refusal.
 */
const addGoal = async (who: TestUser, values: object) =>
  who.client
    .from('organization_goals')
    .insert({ organization_id: organizationId, title: 'Goal', ...values })
    .select()
    .single()

it('lets nobody make themselves an admin, or come in uninvited', async () => {
  const role = { organization_id: organizationId, workspace_id: workspaceId, role: 'org_admin' }
  // Max is in the organisation and eve is not; neither may reach the admin role, by writing the
  // row or by calling the function.
  for (const who of [member, outsider]) {
    const roles = who.client.from('organization_roles')
    const row = { ...role, user_id: who.id }
    // An upsert covers both ways with one call: for max it would change the row he has, for eve it
    // would add one.
    const added = await roles.upsert(row, { onConflict: 'organization_id,user_id' })
    // 42501 is the Postgres code for insufficient privilege.
    expect(added.error?.code).toBe('42501')
    const changed = await who.client.rpc('set_organization_roles', {
      p_organization_id: organizationId,
      p_user_ids: [who.id],
      p_role: 'org_admin',
    })
    expect(changed.error?.code).toBe('42501')
  }
  // Being in the workspace is not enough to read the organisation's row.
  expect((await outsider.client.from('organizations').select()).data).toEqual([])
})

it('keeps an admin, whoever removes whom', async () => {
  const remove = () =>
    ann.client.rpc('remove_organization_members', {
      p_organization_id: organizationId,
      p_user_ids: [ann.id],
    })
  // Ann is the only admin at this point, so removing her would leave none, even though she asks
  // for it herself.
  expect((await remove()).error?.message).toBe('An organization needs at least one admin.')
  // Whoever leaves the workspace leaves its organisations.
  await backend.service.from('workspace_members').delete().eq('user_id', outsider.id)
  // The three left are ann, lee and max. Eve is out of the workspace from here on.
  const { data } = await ann.client.from('organization_roles').select('user_id')
  expect(data).toHaveLength(3)
})

it('says who invited somebody, and gives each the role back that one press took from them', async () => {
  const { data: told } = await ann.client
    .from('organization_activity')
    .select('actor_id')
    .match({ activity_type: 'member_added', target_id: member.id })
  // The entry names ann, who invited, and not max, whose acceptance added the role.
  expect(told).toEqual([{ actor_id: ann.id }])

  const roles = async () => {
    const { data } = await ann.client.from('organization_roles').select('user_id, role')
    return Object.fromEntries(data!.map(({ user_id, role }) => [user_id, role]))
  }
  // Taken before the change, when the two hold different roles: team_lead and member.
  const former = await roles()
  const p_user_ids = [lead.id, member.id]
  const all = { p_organization_id: organizationId, p_user_ids, p_role: 'org_admin' }
  await ann.client.rpc('set_organization_roles', all).throwOnError()
  // The same three values that changeRoles sends for its undo: the organisation, the role given,
  // and what each had.
  const back = {
    p_organization_id: organizationId,
    p_given: 'org_admin',
    p_former: { [lead.id]: former[lead.id]!, [member.id]: former[member.id]! },
  }
  await ann.client.rpc('return_organization_roles', back).throwOnError()
  // Compares everybody's role, so a change to ann's would show as well.
  expect(await roles()).toEqual(former)
  // Max is a plain member again by now and may not give roles back, not even with values that were
  // accepted a moment ago.
  expect((await member.client.rpc('return_organization_roles', back)).error?.code).toBe('42501')
})

it('holds leads to their own teams', async () => {
  // An objective of the team lee isn't in, made by ann as admin.
  const theirs = await addGoal(ann, { team_id: teams.other, progress: 10 })
  const id = theirs.data!.id
  const changes = lead.client.from('organization_goals')
  // Lee's update and delete match no row he may change, so they come back empty and without an
  // error.
  expect((await changes.update({ progress: 90 }).eq('id', id).select()).data).toEqual([])
  expect((await changes.delete().eq('id', id).select()).data).toEqual([])
  // An insert has no row to hide, so it is refused with an error. A goal without a team is refused
  // to a lead in the same way.
  expect((await addGoal(lead, { team_id: teams.other })).error?.code).toBe('42501')
  expect((await addGoal(lead, {})).error?.code).toBe('42501')
  // A key result of one's own team would move the other team's objective.
  const hidden = await addGoal(lead, { team_id: teams.own, parent_goal_id: id, progress: 100 })
  expect(hidden.error?.message).toBe('This objective belongs to another team.')
  // Lee can't widen his rights by placing himself in the other team.
  const joined = await lead.client
    .from('team_members')
    .insert({ organization_id: organizationId, team_id: teams.other!, user_id: lead.id })
  expect(joined.error?.code).toBe('42501')

  // In his own team a lead may create goals, and may make somebody else the owner.
  const own = await addGoal(lead, { team_id: teams.own, owner_id: member.id })
  expect(own.error).toBeNull()
  // Checks the row as it would be afterwards: lee may edit this goal, but not hand it to a team
  // that isn't his.
  const give = changes.update({ team_id: teams.other }).eq('id', own.data!.id).select()
  expect((await give).error?.code).toBe('42501')

  // Its owner keeps it up to date, and can't give it away.
  const mine = () => member.client.from('organization_goals')
  expect((await mine().update({ progress: 30 }).eq('id', own.data!.id).select()).data).toHaveLength(
    1,
  )
  // Max may edit this goal only as its owner, so passing the ownership on is refused.
  const taken = await mine().update({ owner_id: ann.id }).eq('id', own.data!.id).select()
  expect(taken.error?.code).toBe('42501')
})

it('takes nothing that the pages of all others could not draw', async () => {
  // Max owns this goal and may update it, so the refusals below are due to the values and not to
  // his rights.
  const { id } = (await addGoal(ann, { owner_id: member.id })).data!
  // Postgres takes both as valid values of their types, so it needs a constraint to keep them out.
  for (const change of [{ due_date: 'infinity' }, { target_value: 'NaN' as never }]) {
    const changed = member.client.from('organization_goals').update(change).eq('id', id).select()
    // 23514 is a violated check constraint. The change is passed as the message, so a failure
    // tells which of the two got through.
    expect((await changed).error?.code, JSON.stringify(change)).toBe('23514')
  }
  const checkin = { organization_id: organizationId, goal_id: id, progress_snapshot: 1 }
  // The word "constructor" is found on every ordinary JavaScript object, so looking up a style by
  // it would give a function instead of undefined.
  const told = member.client
    .from('organization_goal_checkins')
    .insert({ ...checkin, confidence: 'constructor' })
  expect((await told).error?.code).toBe('23514')
})

it("keeps other people's key results from going with a lead's objective", async () => {
  const remove = async (id: string) =>
    lead.client.from('organization_goals').delete().eq('id', id).select('id')
  // The objective ends up with two key results, one of lee's team and one of the other.
  const objective = (await addGoal(ann, { team_id: teams.own })).data!
  await addGoal(lead, { team_id: teams.own, parent_goal_id: objective.id })
  const theirs = (await addGoal(ann, { team_id: teams.other, parent_goal_id: objective.id })).data!
  // Deleting the objective would take its key results along, so the other team's one blocks it,
  // although lee may delete the objective as such.
  expect((await remove(objective.id)).error?.code).toBe('42501')
  expect(
    (await ann.client.from('organization_goals').delete().eq('id', theirs.id)).error,
  ).toBeNull()
  // With only his own team's key result left beneath it, the same delete goes through.
  expect((await remove(objective.id)).data).toHaveLength(1)
})

it('tells one progress everywhere', async () => {
  // The 90 given here doesn't last: once there are key results, their average is what counts.
  const objective = (await addGoal(ann, { progress: 90 })).data!
  const results = [20, 45].map((progress) =>
    addGoal(ann, { parent_goal_id: objective.id, progress }),
  )
  // Promise.all keeps the order of the array and not of the answers, so the first is the key
  // result with 20.
  const [first] = await Promise.all(results)
  const progress = async () => {
    const goal = ann.client.from('organization_goals').select('progress, status')
    return (await goal.eq('id', objective.id).single()).data
  }
  // The mean of 20 and 45 is 32.5, rounded up to 33.
  expect(await progress()).toMatchObject({ progress: 33 })
  const checkin = { goal_id: first!.data!.id, organization_id: organizationId }
  // The check-in lifts the first key result to 100 and claims to be by max.
  await ann.client
    .from('organization_goal_checkins')
    .insert({ ...checkin, progress_snapshot: 100, user_id: member.id })
  // Now the mean of 100 and 45, which is 72.5 and rounds to 73: the check-in reaches the objective
  // through its key result.
  expect(await progress()).toMatchObject({ progress: 73 })
  const { data } = await ann.client.from('organization_goal_checkins').select('user_id')
  // The author is whoever is signed in, whatever the row said. The exact match also relies on no
  // earlier test having left a check-in.
  expect(data).toEqual([{ user_id: ann.id }])
})

it('works out how far a measured key result is, and takes a mistyped figure back', async () => {
  const objective = (await addGoal(ann, {})).data!
  const result = { parent_goal_id: objective.id, target_value: 100 }
  // Counts up to a target of 100 and is already past it at 250.
  const parcels = (await addGoal(ann, { ...result, current_value: 250 })).data!
  // Counts down from 200 to 100, so at 150 it is halfway.
  const faults = (await addGoal(ann, { ...result, start_value: 200, current_value: 150 })).data!
  const tell = async (goal_id: string, current_value: number) => {
    // The snapshot is sent as 0 every time, so any other progress must have been worked out by the
    // database from the figure.
    const row = { goal_id, organization_id: organizationId, progress_snapshot: 0, current_value }
    const checkins = ann.client.from('organization_goal_checkins')
    return (await checkins.insert(row).select('id, progress_snapshot').single()).data!
  }
  const figures = async () => {
    const goals = ann.client.from('organization_goals').select('progress, current_value')
    // Ordered by creation, so parcels comes first in each expected pair and faults second.
    const { data } = await goals.in('id', [parcels.id, faults.id]).order('created_at')
    return data!.map(({ progress, current_value }) => [progress, current_value])
  }
  // For parcels 250 of 100 is capped at 100. For faults (200 - 150) / (200 - 100) gives 50.
  expect(await figures()).toEqual([
    [100, 250],
    [50, 150],
  ])
  // At 1999 the figure lies on the wrong side of the start, which would be below zero and is held
  // at 0.
  const typo = await tell(faults.id, 1999)
  expect(typo.progress_snapshot).toBe(0)
  await ann.client.from('organization_goal_checkins').delete().eq('id', typo.id)
  await tell(parcels.id, 40)
  // Parcels now follows its check-in, 40 of 100. Faults is back at 150 and 50, figures that were
  // set on the goal itself and not by an earlier check-in.
  expect(await figures()).toEqual([
    [40, 40],
    [50, 150],
  ])
})

it('takes a deleted check-in back', async () => {
  const { id } = (await addGoal(ann, {})).data!
  const checkins = ann.client.from('organization_goal_checkins')
  const tell = async (progress_snapshot: number, confidence: string) => {
    const row = { goal_id: id, organization_id: organizationId, progress_snapshot, confidence }
    return (await checkins.insert(row).select('id').single()).data!.id
  }
  // The two are told one after the other, so the second is clearly the latest and sets the goal.
  const first = await tell(8, 'on_track')
  const typo = await tell(80, 'off_track')
  const goal = async () => {
    const goals = ann.client.from('organization_goals').select('progress, confidence')
    return (await goals.eq('id', id).single()).data
  }
  // Tries to write a better confidence straight onto the goal, past the check-ins.
  const gloss = { confidence: 'confident', last_checkin_at: new Date().toISOString() }
  await ann.client.from('organization_goals').update(gloss).eq('id', id)
  // The goal still shows what the latest check-in said.
  expect(await goal()).toEqual({ progress: 80, confidence: 'off_track' })
  await checkins.delete().eq('id', typo)
  // With the later one gone, the goal goes back to the figures of the first.
  expect(await goal()).toEqual({ progress: 8, confidence: 'on_track' })
  await checkins.delete().eq('id', first)
  // With no check-in left the confidence is cleared, while the progress stays where it last was.
  expect(await goal()).toEqual({ progress: 8, confidence: null })
})

it('begins again with the usual templates once there are none', async () => {
  const templates = ann.client.from('organization_goal_templates')
  const own = { organization_id: organizationId, name: 'Own' }
  // Has to be there before the system templates go, so that the list isn't empty after the first
  // delete.
  expect((await templates.insert(own)).error).toBeNull()
  const left = async () => (await templates.select('name').eq('is_system', true)).data?.length
  const usual = await left()
  await templates.delete().eq('is_system', true)
  // The remaining own template is enough to keep the usual ones from coming back.
  expect(await left()).toBe(0)
  await templates.delete().eq('name', 'Own')
  // Deleting the last one leaves none at all, and the full set of usual templates is there again.
  expect(await left()).toBe(usual)
})

it('keeps key results with their objective', async () => {
  const goals = () => ann.client.from('organization_goals')
  const cycles = ann.client.from('organization_goal_cycles')
  const days = { start_date: '2027-01-01', end_date: '2027-03-31' }
  const added = await cycles
    .insert(['One', 'Two'].map((name) => ({ organization_id: organizationId, name, ...days })))
    .select()
  const [one, two] = added.data!
  // Max owns the objective, so his update further down isn't refused for lack of rights.
  const objective = (await addGoal(ann, { cycle_id: one!.id, owner_id: member.id })).data!
  const result = (await addGoal(ann, { parent_goal_id: objective.id, progress: 40 })).data!
  const cycleOf = async (id: string) =>
    (await goals().select('cycle_id').eq('id', id).single()).data?.cycle_id

  const boast = member.client.from('organization_goals').update({ progress: 99 })
  const told = await boast.eq('id', objective.id).select('progress').single()
  // Even its owner can't set the progress of an objective with key results: the 99 is replaced by
  // the 40 of its only one.
  expect(told.data).toEqual({ progress: 40 })

  await goals().update({ cycle_id: two!.id }).eq('id', objective.id)
  // The key result was never updated itself; it moves to the second cycle along with its
  // objective.
  expect(await cycleOf(result.id)).toBe(two!.id)
  // Its objective now comes after it, and still names the cycle when the key result has left that.
  await goals().update({ title: 'Later' }).eq('id', objective.id)
  expect((await cycles.delete().eq('id', two!.id)).error).toBeNull()
  // Deleting the cycle leaves both goals in place and clears the reference on each.
  expect([await cycleOf(result.id), await cycleOf(objective.id)]).toEqual([null, null])

  const above = (await addGoal(ann, {})).data!
  // An objective with a key result beneath it can't be put under another goal, which keeps the
  // tree at the two levels that useGoals shows.
  const buried = await goals().update({ parent_goal_id: above.id }).eq('id', objective.id)
  expect(buried.error?.code).toBe('23514')
  // A goal can't be its own parent either.
  const circle = await goals().update({ parent_goal_id: above.id }).eq('id', above.id)
  expect(circle.error?.code).toBe('23514')
})

it('closes to whoever is only a guest of the workspace by now', async () => {
  const become = (role: string) =>
    backend.service.from('workspace_members').update({ role }).eq('user_id', lead.id)
  const seen = async () => (await lead.client.from('organization_teams').select()).data
  // The two teams from the setup, which lee sees as an editor of the workspace.
  expect(await seen()).toHaveLength(2)
  await become('guest')
  // His role in the organisation is untouched, yet as a guest of the workspace he sees nothing of
  // it.
  expect(await seen()).toEqual([])
  const renamed = lead.client.from('organization_teams').update({ name: 'Mine' })
  // Writing is closed too: the update finds no row, though this is the team he leads.
  expect((await renamed.eq('id', teams.own!).select()).data).toEqual([])
  // Puts lee back, since later tests have him create organisations in this workspace.
  await become('editor')
})

it('sends an invitation again with a way into the workspace', async () => {
  const email = 'gus@example.com'
  const place = { p_organization_id: organizationId, p_email: email, p_role: 'member' }
  const { data } = await ann.client.rpc('invite_to_organization', place)
  const invitation = data as { id: string; token: string }
  expect(invitation.token).toBeTruthy()
  // Takes away the workspace invitation that belongs to this address, so that renewing has to make
  // a new one.
  await ann.client.from('workspace_invitations').delete().eq('email', email)
  const again = await ann.client.rpc('renew_organization_invitation', { p_id: invitation.id })
  // A token in the answer shows that the person can get into the workspace again, not only into
  // the organisation.
  expect(again.data).toMatchObject({ email, token: expect.any(String) })
})

it('ends the ways back of an admin who was removed', async () => {
  const friend = await backend.user('fay')
  const editor = { workspace_id: workspaceId, user_id: friend.id, role: 'editor' as const }
  await backend.service.from('workspace_members').insert(editor)
  // Lee is the admin of this second organisation, so he can invite on his own account.
  const { data } = await lead.client.rpc('create_organization', {
    p_workspace_id: workspaceId,
    p_name: 'Southwind',
  })
  const place = { p_organization_id: data! }
  const invite = async (who: TestUser, p_role: string) => {
    const asked = { ...place, p_email: friend.email, p_role }
    return (await who.client.rpc('invite_to_organization', asked)).data as { id: string }
  }
  const waiting = async () =>
    (await friend.client.rpc('my_organization_invitations', { p_workspace_id: workspaceId })).data

  await invite(lead, 'org_admin')
  expect(await waiting()).toHaveLength(1)
  // The workspace's owner takes the organisation over.
  const add = { organization_id: data!, workspace_id: workspaceId, user_id: ann.id }
  // Must come before lee is removed, because the last admin of an organisation can't be.
  await backend.service.from('organization_roles').insert({ ...add, role: 'org_admin' })
  const removed = { ...place, p_user_ids: [lead.id] }
  expect((await ann.client.rpc('remove_organization_members', removed)).error).toBeNull()
  // The invitation that lee gave went with him, so fay can't come in as an admin through it.
  expect(await waiting()).toEqual([])

  // Now ann, who is still an admin, invites her, so the next loss can't be due to the inviter.
  await invite(ann, 'member')
  const remove = { p_workspace_id: workspaceId, p_user_id: friend.id }
  expect((await ann.client.rpc('remove_from_workspace', remove)).error).toBeNull()
  await backend.service.from('workspace_members').insert(editor)
  // Fay is back in the workspace, but the invitation from before her removal doesn't come back
  // with her.
  expect(await waiting()).toEqual([])
})

it("hands nobody the key to a colleague's place in the workspace", async () => {
  const email = 'boss@example.com'
  const place = { p_workspace_id: workspaceId, p_email: email, p_role: 'admin' }
  // An invitation by ann with the admin role is open for this address before lee invites it.
  expect((await ann.client.rpc('invite_to_workspace', place)).error).toBeNull()
  const { data } = await lead.client.rpc('create_organization', {
    p_workspace_id: workspaceId,
    p_name: 'Trap',
  })
  const invited = await lead.client.rpc('invite_to_organization', {
    p_organization_id: data!,
    p_email: email,
    p_role: 'member',
  })
  // The invitation to lee's organisation is made, but the token is null: he must not get hold of
  // the one that leads to the admin role in the workspace.
  expect(invited.data).toMatchObject({ email, token: null })
})

it('shows drafts to admins alone', async () => {
  const row = { organization_id: organizationId, title: 'Plans', content: 'Not yet' }
  const draft = await ann.client.from('organization_announcements').insert(row).select().single()
  const seen = async () => (await member.client.from('organization_announcements').select()).data
  // A draft is a row without published_at; for max it is as if it weren't there.
  expect(await seen()).toEqual([])
  await ann.client
    .from('organization_announcements')
    .update({ published_at: new Date().toISOString() })
    .eq('id', draft.data!.id)
  // Setting the time of publication is all it takes for the same row to be seen.
  expect(await seen()).toHaveLength(1)
  // The log has entries by now, such as those of the members added in the setup, but a plain
  // member sees none of them.
  expect((await member.client.from('organization_activity').select()).data).toEqual([])
})
