-- Candidates, and their invitations.

create or replace function app.examora_guard_candidate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' then
    if exists (select from public.examora_invitations where candidate_id = old.id and status = 'started' and coalesce(ends_at > now(), true)) then
      raise exception '% is taking a test at this moment.', old.name using errcode = 'PT409';
    end if;
    return old;
  end if;
  new.name := trim(new.name);
  new.email := lower(trim(new.email));
  new.average_score := case tg_op when 'UPDATE' then old.average_score end;
  return new;
end $$;

-- The log says that somebody was deleted, and by whom, but no longer who it was.
create or replace function app.examora_forget_candidates() returns trigger language plpgsql security definer set search_path = '' as $$
declare v public.examora_candidates[];
begin
  for v in select array_agg(g::public.examora_candidates) from gone g where exists (select from public.workspaces where id = g.workspace_id) group by workspace_id
  loop perform app.happened(v, 'deleted'); end loop;
  update public.history h set record_title = 'A former candidate', details = '{}' from gone g
  where h.record_id = g.id and h.record_table = 'examora_candidates';
  return null;
end $$;

create or replace function app.examora_forget_invitations() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.history h set record_title = 'A former candidate · ' || g.assessment_title, details = '{}' from gone g
  where h.record_id = g.id and h.record_table = 'examora_invitations';
  return null;
end $$;

-- A file brings thousands at once: what is told of each by itself takes twice as long.
create or replace function app.examora_tell_of_candidates() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.happened(array_agg(a::public.examora_candidates), 'added') from added a group by workspace_id;
  return null;
end $$;

create or replace function app.examora_follow_candidate() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.happened(new, 'changed', '{}', app.changes(old, new, 'name', 'email', 'status'));
  if (new.name, new.email) is distinct from (old.name, old.email) then
    update public.examora_invitations set candidate_name = new.name, candidate_email = new.email where candidate_id = new.id;
    update public.examora_results set candidate_name = new.name, candidate_email = new.email where candidate_id = new.id;
  end if;
  return null;
end $$;

create or replace function app.examora_follow_scorecard() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.recommendation is null then return null; end if;
  -- Also that somebody thought again once they had read the others.
  if tg_op = 'INSERT' then perform app.happened(c, 'judged') from public.examora_candidates c where id = new.candidate_id;
  elsif new.recommendation is distinct from old.recommendation then
    perform app.happened(c, 'judged_again') from public.examora_candidates c where id = new.candidate_id;
  end if;
  return null;
end $$;

-- Adds people from a file, without those who are known by their addresses.
create or replace function public.examora_add_candidates(p_workspace_id uuid, p_people jsonb) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  if jsonb_array_length(p_people) > 5000 then raise exception 'These are more than 5,000 people. Bring them in parts.' using errcode = 'PT422'; end if;
  perform set_config('app.is_quiet', 'on', true);
  insert into public.examora_candidates (workspace_id, name, email, tags, notes, status)
  select distinct on (lower(trim(p ->> 'email'))) p_workspace_id, left(trim(p ->> 'name'), 300), lower(trim(p ->> 'email')),
    array(select jsonb_array_elements_text(app.list(p -> 'tags'))), nullif(trim(p ->> 'notes'), ''), coalesce(nullif(p ->> 'status', ''), 'invited')
  from jsonb_array_elements(p_people) p on conflict do nothing;
  get diagnostics v_count = row_count;
  return v_count;
end $$;
select app.offer('public.examora_add_candidates(uuid,jsonb)', 'authenticated');

-- The end of the day that is so many days away, by the workspace's clock: letters name the day alone, and the hour stays where it
-- is when clocks change.
create or replace function app.examora_until(p_workspace_id uuid, p_days int) returns timestamptz language sql stable set search_path = '' as $$
  select (date_trunc('day', now() at time zone zone) + (p_days + 1) * interval '1 day' - interval '1 second') at time zone zone
  from app.workspace_zone(p_workspace_id) zone
$$;

-- The questions of an assessment, and those that were copied from them or they from: a translated test asks the same.
create or replace function app.examora_known_questions(a public.examora_assessments) returns uuid[]
language sql stable security definer set search_path = '' as $$
  with recursive kin (id, copied_from) as (
    select id, copied_from from public.examora_questions where test_id in (select app.as_id(t ->> 'test_id') from jsonb_array_elements(a.tests) t)
    union
    -- Two tests that share a question of the bank are no copies of each other.
    select q.id, q.copied_from from kin k join public.examora_questions q on q.id = k.copied_from or q.copied_from = k.id
    where q.test_id is not null and q.workspace_id = a.workspace_id
  )
  select coalesce(array_agg(id), '{}') from kin
$$;

-- Invites people to an assessment: those without an open invitation to it, and only where it is wished for also those who know
-- its questions, since they have taken one of its tests here or in another assessment. Its letter comes along, with names in
-- double braces.
create or replace function public.examora_invite(
  p_assessment_id uuid, p_candidate_ids uuid[], p_expires_at timestamptz default null, p_subject text default null, p_body text default null,
  p_again boolean default false
) returns int language plpgsql security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_gaps text[];
  v_asked uuid[];
  v_known uuid[];
  v public.examora_invitations[];
begin
  select * into a from public.examora_assessments where id = p_assessment_id for update;
  perform app.require_exam(a.workspace_id);
  v_gaps := app.examora_gaps(a);
  if a.status in ('closed', 'archived') then raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif v_gaps <> '{}' then raise exception 'Nobody can be invited yet. %', v_gaps[1] using errcode = 'PT422';
  elsif a.scheduled_end <= now() then raise exception 'This assessment closed on its last day. Let it close later to invite people.' using errcode = 'PT422';
  elsif p_expires_at <= now() then raise exception 'The invitation would end before it arrives.' using errcode = 'PT422';
  elsif p_expires_at <= a.scheduled_start then raise exception 'The invitation would end before the assessment opens. Let people begin until a later day.' using errcode = 'PT422';
  elsif cardinality(p_candidate_ids) > 1000 then raise exception 'Invite no more than 1,000 people at once.' using errcode = 'PT422'; end if;
  update public.examora_assessments set status = 'active' where id = a.id and status = 'draft';
  if not p_again then
    v_asked := app.examora_known_questions(a);
    v_known := array(select i.candidate_id from public.examora_invitations i join public.examora_papers p on p.id = i.paper_id
      where i.candidate_id = any (p_candidate_ids) and i.status = 'completed' and (i.assessment_id = a.id or p.question_ids && v_asked));
  end if;
  with added as (
    insert into public.examora_invitations (workspace_id, assessment_id, candidate_id, candidate_name, candidate_email, assessment_title, expires_at, created_by)
    select a.workspace_id, a.id, c.id, c.name, c.email, a.title, p_expires_at, auth.uid() from public.examora_candidates c
    where c.id = any (p_candidate_ids) and c.workspace_id = a.workspace_id and c.id <> all (app.my_own_candidates())
      and c.id <> all (coalesce(v_known, '{}'))
    on conflict do nothing returning *)
  select coalesce(array_agg(added::public.examora_invitations), '{}') into v from added;
  if v = '{}' then return 0; end if;
  perform app.examora_guard_practice(a);
  if coalesce(trim(p_body), '') <> '' then
    perform app.examora_write(a.workspace_id, array(select (i).candidate_id from unnest(v) i), 'assessment_invite', p_subject, p_body, a.id);
  end if;
  perform app.happened(v, 'invited', '{}', jsonb_build_object('assessment_id', a.id));
  return cardinality(v);
end $$;
select app.offer('public.examora_invite(uuid,uuid[],timestamptz,text,text,boolean)', 'authenticated');

create or replace function app.examora_open_invitation(p_id uuid, p_statuses text[], p_refusal text) returns public.examora_invitations
language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations;
begin
  select * into i from public.examora_invitations where id = p_id and candidate_id <> all (app.my_own_candidates()) for update;
  perform app.require_exam(i.workspace_id);
  if i.status <> all (p_statuses) then raise exception '%', p_refusal using errcode = 'PT409'; end if;
  return i;
end $$;

create or replace function public.examora_revoke_invitation(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare i public.examora_invitations := app.examora_open_invitation(p_id, '{sent,opened}', 'Only an invitation that nobody has taken up can be withdrawn.');
begin
  update public.examora_invitations set status = 'revoked' where id = i.id returning * into i;
  delete from public.examora_messages where invitation_id = i.id and status = 'scheduled';
  perform app.happened(i, 'revoked');
end $$;
select app.offer('public.examora_revoke_invitation(uuid)', 'authenticated');

-- Writes to somebody again, with as much time as they had at first. One that has ended opens anew.
create or replace function public.examora_resend_invitation(p_id uuid, p_subject text, p_body text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  i public.examora_invitations := app.examora_open_invitation(p_id, '{sent,opened,expired}', 'This invitation was taken up or withdrawn. Invite them anew.');
  v_zone constant text := app.workspace_zone(i.workspace_id);
begin
  if exists (select from public.examora_assessments where id = i.assessment_id and (status <> 'active' or scheduled_end <= now())) then
    raise exception 'This assessment is closed. Open it again to invite people.' using errcode = 'PT422';
  elsif i.status = 'expired' and exists (select from public.examora_invitations
    where assessment_id = i.assessment_id and candidate_id = i.candidate_id and status in ('sent', 'opened', 'started')) then
    raise exception 'They have a newer invitation to this assessment.' using errcode = 'PT409';
  end if;
  if i.expires_at < now() + interval '1 day' then
    i.expires_at := app.examora_until(i.workspace_id, greatest((i.expires_at at time zone v_zone)::date - (coalesce(i.renewed_at, i.created_at) at time zone v_zone)::date, 1));
    i.renewed_at := now();
  end if;
  update public.examora_invitations set status = 'sent', reminded_at = null, expires_at = i.expires_at, renewed_at = i.renewed_at
  where id = i.id returning * into i;
  perform app.examora_write(i.workspace_id, array[i.candidate_id], 'assessment_invite', p_subject, p_body, i.assessment_id);
  perform app.happened(i, 'invited_again');
end $$;
select app.offer('public.examora_resend_invitation(uuid,text,text)', 'authenticated');

-- Asks those who take people in at Crewden to do so: once a day, since somebody may be hired a second time.
create or replace function public.examora_ask_to_hire(p_candidate_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  c public.examora_candidates;
  h public.examora_hires;
begin
  select * into c from public.examora_candidates where id = p_candidate_id and id <> all (app.my_own_candidates());
  perform app.require_exam(c.workspace_id);
  insert into public.examora_hires (workspace_id, candidate_id, name, email) values (c.workspace_id, c.id, c.name, c.email)
  on conflict (candidate_id) do update set name = excluded.name, email = excluded.email, asked_by = excluded.asked_by, created_at = now()
    where examora_hires.created_at < now() - interval '1 day' returning * into h;
  if h.id is null then return; end if;
  perform app.happened(h, 'asked', array(
    select user_id from public.workspace_members where workspace_id = c.workspace_id and role in ('owner', 'admin')
    union select user_id from public.crewden_roles where workspace_id = c.workspace_id and sees_pay),
    jsonb_build_object('notice', format('%s is to be hired. Please add them.', c.name), 'message', c.email));
end $$;
select app.offer('public.examora_ask_to_hire(uuid)', 'authenticated');
