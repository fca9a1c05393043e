-- What happens without an open window: invitations end, people are reminded, old answers go.

create or replace function app.examora_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('examora-care', '{}', date_trunc('hour', now()) + interval '1 hour 10 minutes', 'care ' || date_trunc('hour', now()))
$$;

-- Gives the invitations whose people are to be reminded: the server has the letter.
create or replace function public.examora_care() returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.examora_invitations[];
  i public.examora_invitations;
begin
  for v in
    with ended as (
      update public.examora_invitations set status = 'expired' where id in (
        select id from public.examora_invitations where status in ('sent', 'opened') and expires_at <= now() order by expires_at limit 2000) returning *)
    select array_agg(ended::public.examora_invitations) from ended group by workspace_id
  loop perform app.happened(v, 'expired'); end loop;
  update public.examora_requests r set status = 'expired' from public.examora_invitations n
  where n.id = r.invitation_id and r.status = 'pending' and n.status in ('completed', 'expired', 'revoked');

  -- Once, so many days before the end, and never right after the invitation itself, nor before it, nor to a door that is closed.
  for i in
    select n.* from public.examora_invitations n join public.examora_assessments a on a.id = n.assessment_id
    where n.status in ('sent', 'opened') and a.status = 'active' and n.reminded_at is null
      and least(n.expires_at, a.scheduled_end) between now() and now() + interval '31 days'
      and greatest(n.created_at, n.sent_at) < now() - interval '1 day'
      and not exists (select from public.examora_messages where invitation_id = n.id and status = 'scheduled')
      and app.examora_setting(n.workspace_id, 'sendReminders') = 'true'
      and least(n.expires_at, a.scheduled_end) <= now() + coalesce(app.days(app.examora_setting(n.workspace_id, 'reminderDays')), interval '3 days')
    limit 1000 for update of n skip locked
  loop
    update public.examora_invitations set reminded_at = now() where id = i.id;
    insert into public.examora_messages (workspace_id, candidate_id, invitation_id, kind, subject, body, created_by)
    select i.workspace_id, i.candidate_id, i.id, 'reminder', left(l ->> 'subject', 500), left(l ->> 'body', 20000), i.created_by
    from app.examora_letter(i.workspace_id, 'reminder') l where exists (select from public.examora_messages where invitation_id = i.id);
    perform app.happened(i, 'expiring', '{}', jsonb_build_object('assessment_id', i.assessment_id));
  end loop;
  perform app.wake_work('examora-letters', (select min(due_at) from public.examora_messages where status = 'scheduled'));

  -- A test without a limit ends once nobody has touched it for a month.
  perform app.examora_finish(id, 'time') from public.examora_invitations
  where status = 'started' and ends_at is null and seen_at < now() - interval '30 days';
  delete from public.examora_candidates where id in (
    select c.id from public.examora_settings s join public.examora_candidates c on c.workspace_id = s.workspace_id
    where s.settings ->> 'autoDeleteExpired' = 'true' and c.status <> 'hired'
      and not exists (select from public.examora_invitations where candidate_id = c.id and status = 'started')
      and greatest(c.updated_at, (select max(coalesce(completed_at, expires_at, created_at)) from public.examora_invitations where candidate_id = c.id))
        < now() - coalesce(app.days(app.examora_setting(s.workspace_id, 'retentionDays')), interval '365 days') limit 200);
  perform app.wake_work('examora-end', (select min(ends_at) + interval '6 seconds' from public.examora_invitations where status = 'started'));
end $$;
select app.offer('public.examora_care()', 'service_role');

-- A letter as the workspace has it, else as it comes with the app.
create or replace function app.examora_letter(p_workspace_id uuid, p_key text) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(
    (select data from public.examora_entries where workspace_id = p_workspace_id and kind = 'letter' and data ->> 'key' = p_key
      and data ->> 'subject' <> '' and data ->> 'body' <> '' order by updated_at desc limit 1),
    app.setting_defaults() -> 'examora_letters' -> p_key)
$$;

-- Counts anew how the questions of an assessment do.
create or replace function public.examora_count_figures(p_assessment_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.examora_question_figures where assessment_id = p_assessment_id;
  insert into public.examora_question_figures (question_id, assessment_id, workspace_id, text, type, asked, answered, share, discrimination)
  with done as materialized (
    select i.id, i.paper_id, i.score from public.examora_invitations i where assessment_id = p_assessment_id and status = 'completed'
  ), question as materialized (
    select p.id as paper_id, p.workspace_id, p.created_at, app.as_id(q.key) as id, q.value ->> 'text' as text, q.value ->> 'type' as type, (q.value ->> 'points')::numeric as most,
      (select count(*) from done where paper_id = p.id) as asked
    from public.examora_papers p, jsonb_each(p.key -> 'questions') q where p.assessment_id = p_assessment_id
  ), answer as (
    -- A question may have counted more for some than for others: each answer is measured by what it could reach.
    select r.question_id, count(*) filter (where not app.examora_is_blank(r.answer)) as answered, sum(r.points / nullif(q.most, 0)) as shares,
      bool_and(r.points is not null) as is_judged, corr((r.points / nullif(q.most, 0))::float8, d.score::float8) as discrimination
    from done d join public.examora_responses r on r.invitation_id = d.id join question q on q.paper_id = d.paper_id and q.id = r.question_id group by 1
  )
  select q.id, p_assessment_id, min(q.workspace_id::text)::uuid, (array_agg(q.text order by q.created_at desc))[1], min(q.type), sum(q.asked), coalesce(max(a.answered), 0),
    -- Whoever left it out has no points for it.
    case when bool_and(coalesce(a.is_judged, true)) then round(coalesce(max(a.shares), 0) / sum(q.asked) filter (where q.most > 0), 4) end,
    case when max(a.answered) >= 10 then round(max(a.discrimination)::numeric, 3) end
  from question q left join answer a on a.question_id = q.id group by q.id having sum(q.asked) > 0;
end $$;
select app.offer('public.examora_count_figures(uuid)', 'service_role');
