-- What visitors do with a form. Each visit has a secret that their page made, known here by its digest: every step is saved
-- under it, and sending closes it. Sent again, because an answer was lost on its way, it changes nothing.

create or replace function app.inquira_is_open(p_form public.inquira_forms) returns boolean
language sql stable security definer set search_path = '' as $$
  -- Without an author, nobody could read what comes in.
  select p_form.status = 'published' and p_form.user_id is not null and not exists (select from public.inquira_trash where form_id = p_form.id)
    and coalesce((p_form.settings ->> 'closesOn')::date >= app.workspace_day(p_form.workspace_id), true)
    -- Counted only where there is a limit. Whose answer is no longer kept, their place is taken all the same.
    and case when p_form.settings ? 'mostResponses' then (p_form.settings ->> 'mostResponses')::int
      > (select count(*) from public.inquira_responses where form_id = p_form.id and not partial)
        + coalesce((select answers from app.inquira_expired where form_id = p_form.id), 0) else true end
$$;

-- What visitors are offered changes with the words of its further languages, too, and can be published.
create or replace function app.inquira_note_words() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.inquira_forms set updated_at = now() where id in (select form_id from worded);
  return null;
end $$;

-- A form for a visitor: the version that they began, else the latest. Null while it isn't open.
create or replace function public.inquira_open(p_slug text, p_network text, p_version_id uuid default null) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms;
  v_version public.inquira_versions;
  v_next uuid;
begin
  select * into v_form from public.inquira_forms where slug = p_slug;
  if v_form.id is null or not app.inquira_is_open(v_form) then return null; end if;
  select * into v_version from public.inquira_versions where id = p_version_id and form_id = v_form.id;
  if v_version.id is null then
    -- Drawn once: within the query, each version would be compared with another draw.
    v_next := app.inquira_next_version(v_form);
    select * into v_version from public.inquira_versions where id = v_next;
    if app.let_visitor('form ' || v_form.id || ' seen', p_network, 1000) then
      insert into public.inquira_form_views as v (form_id, version_id, day)
      values (v_form.id, v_version.id, app.workspace_day(v_form.workspace_id))
      on conflict (form_id, version_id, day) do update set views = v.views + 1;
    end if;
  end if;
  return jsonb_build_object('version_id', v_version.id, 'snapshot', v_version.form_snapshot);
end $$;
select app.offer('public.inquira_open(text,text,uuid)', 'service_role');

create or replace function public.inquira_introduce(p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', title, 'company', app.company_name(workspace_id)) from public.inquira_forms f
  where slug = p_slug and app.inquira_is_open(f)
$$;
select app.offer('public.inquira_introduce(text)', 'service_role');

-- A version by which the server checks what a visitor sends.
create or replace function public.inquira_version(p_slug text, p_version_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('form_id', f.id, 'workspace_id', f.workspace_id, 'owner_id', f.user_id, 'snapshot', v.form_snapshot)
  from public.inquira_versions v join public.inquira_forms f on f.id = v.form_id where v.id = p_version_id and f.slug = p_slug
$$;
select app.offer('public.inquira_version(text,uuid)', 'service_role');

-- Notes a file that a visitor is about to send, with the place where it may lie. Few come with one answer.
create or replace function public.inquira_note_file(p_version_id uuid, p_visit text, p_network text, p_file jsonb) returns text
language plpgsql security definer set search_path = '' as $$
declare v_form constant public.inquira_forms := (
  select f from public.inquira_forms f join public.inquira_versions v on v.form_id = f.id where v.id = p_version_id);
begin
  if not app.inquira_is_open(v_form) then return 'closed'; end if;
  if exists (select from public.inquira_responses where form_id = v_form.id and visit = p_visit and not partial) then return 'sent'; end if;
  if (select count(*) from public.inquira_files where form_id = v_form.id and visit = p_visit) >= 50
    or not app.let_visitor('form ' || v_form.id || ' files', p_network, 1000)
  then
    return 'throttled';
  end if;
  insert into public.inquira_files (id, form_id, visit, question_id, path, name, size)
  select id, v_form.id, p_visit, question_id, path, name, size from jsonb_populate_record(null::public.inquira_files, p_file);
  return 'open';
end $$;
select app.offer('public.inquira_note_file(uuid,text,text,jsonb)', 'service_role');

-- The files that a visit has sent, by their ids.
create or replace function public.inquira_visit_files(p_version_id uuid, p_visit text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(f.id, jsonb_build_object('question_id', f.question_id, 'path', f.path)), '{}')
  from public.inquira_files f join public.inquira_versions v on v.form_id = f.form_id where v.id = p_version_id and f.visit = p_visit
$$;
select app.offer('public.inquira_visit_files(uuid,text)', 'service_role');

-- Saves what a visitor has answered so far, or takes it as sent. The server has checked it against the version.
create or replace function public.inquira_take_answers(
  p_version_id uuid, p_visit text, p_network text, p_step int, p_is_final boolean, p_response jsonb
) returns text language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms;
  v public.inquira_responses;
  v_is_new boolean;
begin
  select f.* into v_form from public.inquira_forms f join public.inquira_versions n on n.form_id = f.id where n.id = p_version_id;
  select * into v from public.inquira_responses where form_id = v_form.id and visit = p_visit for update;
  v_is_new := v.id is null;
  if not v_is_new and not v.partial then return 'sent'; end if;
  -- The last answer that a form takes goes to one of two who send at the same moment.
  if p_is_final and v_form.settings ? 'mostResponses' then perform from public.inquira_forms where id = v_form.id for no key update; end if;
  if not app.inquira_is_open(v_form) then return 'closed'; end if;
  if v_is_new and not app.let_visitor('form ' || v_form.id || ' answered', p_network, 1000) then return 'throttled'; end if;

  insert into public.inquira_responses as r
    (workspace_id, form_id, version_id, visit, step, partial, answers, respondent, email, metadata, device, language)
  select v_form.workspace_id, v_form.id, p_version_id, p_visit, p_step, not p_is_final, answers, respondent, email, coalesce(metadata, '{}'), device, language
  from jsonb_populate_record(null::public.inquira_responses, p_response)
  on conflict (form_id, visit) do update set
    (version_id, step, partial, answers, respondent, email, metadata, device, language, submitted_at) = (
      excluded.version_id, excluded.step, excluded.partial, excluded.answers, excluded.respondent, excluded.email, excluded.metadata,
      excluded.device, excluded.language, now())
  -- Steps may arrive in another order than they were taken.
  where r.partial and (r.step < excluded.step or p_is_final)
  returning * into v;
  if v.id is null then return case when p_is_final then 'sent' else 'saved' end; end if;
  -- A file that was replaced, or whose question is passed over by now, belongs to no answer and is removed as one never sent.
  update public.inquira_files set response_id = case when v.answers::text like '%' || id || '%' then v.id end
  where form_id = v_form.id and visit = p_visit;
  if not p_is_final then return 'saved'; end if;

  -- What began because somebody had stopped ends.
  update public.rule_runs set status = 'ended' where record_id = v.id and status = 'active';
  perform app.happened(v, 'submitted', '{}', jsonb_build_object('by', v.respondent));
  perform app.inquira_tell('submission.created', v_form, v);
  if trim(coalesce(v_form.settings ->> 'submissionAlertRecipients', '')) <> '' then
    -- Who is named after a year hears of this answer, and not of all before it.
    insert into app.inquira_told (form_id, recipient, until, told_at)
    select v_form.id, '', now() - interval '1 microsecond', '-infinity'
    where not exists (select from app.inquira_told where form_id = v_form.id) on conflict do nothing;
    -- Several come in one letter: an address takes five an hour.
    perform app.wake_work('inquira-alert', greatest(now() + interval '1 minute', (
      select max(told_at) + interval '13 minutes' from app.inquira_told where form_id = v_form.id)), jsonb_build_object('form_id', v_form.id));
  end if;
  return 'sent';
end $$;
select app.offer('public.inquira_take_answers(uuid,text,text,integer,boolean,jsonb)', 'service_role');

-- Of what was removed, the files go as well.
create or replace function app.inquira_remove_files() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('inquira-remove-files', jsonb_build_object('paths', array_agg(path)))
  from (select path, (row_number() over () - 1) / 200 as part from gone) g group by part;
  return null;
end $$;

-- Who answered may ask to be forgotten: with the answer, their name leaves the history, too.
create or replace function app.inquira_forget_answers() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.history h using gone g where h.record_id = g.id and h.record_table = 'inquira_responses';
  return null;
end $$;

-- Deletes some of a form's answers, as far as the caller may, and says how many. Of a form that fifty thousand have answered, all
-- at once would keep everybody waiting.
create or replace function public.inquira_remove_answers(p_form_id uuid) returns bigint language sql set search_path = '' as $$
  with gone as (
    delete from public.inquira_responses where id in (select id from public.inquira_responses where form_id = p_form_id limit 2000) returning id)
  select count(*) from gone
$$;
select app.offer('public.inquira_remove_answers(uuid)', 'authenticated');

-- Looks after all forms, each hour. Says whether there is more to delete than was taken at once.
create or replace function public.inquira_care() returns boolean language plpgsql security definer set search_path = '' as $$
declare
  v public.inquira_responses;
  v_is_more boolean;
begin
  -- Whoever hasn't gone on for an hour has stopped.
  for v in
    update public.inquira_responses set left_at = now() where id in (
      select id from public.inquira_responses where partial and left_at is null and submitted_at < now() - interval '1 hour'
      order by submitted_at limit 500 for update skip locked)
    returning *
  loop
    perform app.happened(v, 'partial', '{}', jsonb_build_object('by', v.respondent));
    perform app.inquira_tell('submission.partial', f, v) from public.inquira_forms f where id = v.form_id;
  end loop;
  with gone as (
    delete from public.inquira_responses where id in (
      select r.id from public.inquira_forms f join public.inquira_responses r on r.form_id = f.id
      where f.id in (select form_id from public.inquira_trash where deleted_at < now() - interval '30 days')
        or app.whole(f.settings ->> 'retentionDays') > 0 and r.submitted_at < now() - app.days(f.settings ->> 'retentionDays') limit 2000)
    returning form_id, partial),
  noted as (
    insert into app.inquira_expired as e (form_id, answers) select form_id, count(*) from gone where not partial group by 1
    on conflict (form_id) do update set answers = e.answers + excluded.answers)
  select count(*) = 2000 into v_is_more from gone;
  delete from public.inquira_forms where id in (
    select form_id from public.inquira_trash t where deleted_at < now() - interval '30 days'
      and not exists (select from public.inquira_responses r where r.form_id = t.form_id) limit 20);
  delete from public.inquira_files where id in (
    select id from public.inquira_files where response_id is null and created_at < now() - interval '2 days' limit 1000);
  return v_is_more;
end $$;
select app.offer('public.inquira_care()', 'service_role');

create or replace function app.inquira_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('inquira-care', '{}', date_trunc('hour', now()) + interval '1 hour 20 minutes', 'care ' || date_trunc('hour', now()))
$$;

-- What each of those whom a form's author wants told hasn't heard of yet: one may have to wait for a letter that the others got.
-- Whoever is named later doesn't hear of what the others know.
create or replace function public.inquira_news(p_form_id uuid, p_recipients text[]) returns table (recipient text, count bigint, until timestamptz, names text[])
language sql security definer set search_path = '' as $$
  insert into app.inquira_told (form_id, recipient, until, told_at)
  select p_form_id, r, coalesce((select max(until) from app.inquira_told where form_id = p_form_id), '-infinity'), '-infinity' from unnest(p_recipients) r
  on conflict do nothing;
  delete from app.inquira_told where form_id = p_form_id and recipient <> all (p_recipients);
  select t.recipient, count(r.id), max(r.submitted_at), (array_agg(r.respondent order by r.submitted_at desc) filter (where r.respondent <> '—'))[:3]
  from app.inquira_told t join public.inquira_responses r on r.form_id = t.form_id and not r.partial and r.submitted_at > t.until
  where t.form_id = p_form_id group by t.recipient
$$;
select app.offer('public.inquira_news(uuid,text[])', 'service_role');

create or replace function public.inquira_told_news(p_form_id uuid, p_to text, p_until timestamptz) returns void
language sql security definer set search_path = '' as $$
  insert into app.inquira_told (form_id, recipient, until) values (p_form_id, p_to, p_until)
  on conflict (form_id, recipient) do update set until = excluded.until, told_at = now()
$$;
select app.offer('public.inquira_told_news(uuid,text,timestamptz)', 'service_role');
