-- How many answers of a form were deleted because their time was over: whoever gave them still has their place.
create table app.inquira_expired (
  form_id uuid primary key references public.inquira_forms on delete cascade,
  answers bigint not null
);
grant select on app.inquira_expired to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function inquira_counts(uuid);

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

create or replace function app.inquira_note_words() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.inquira_forms set updated_at = now() where id in (select form_id from worded);
  return null;
end $$;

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
    -- Several come in one letter: an address takes five an hour.
    perform app.wake_work('inquira-alert', greatest(now() + interval '1 minute', (
      select max(told_at) + interval '13 minutes' from app.inquira_told where form_id = v_form.id)), jsonb_build_object('form_id', v_form.id));
  end if;
  return 'sent';
end $$;

select app.offer('public.inquira_take_answers(uuid,text,text,integer,boolean,jsonb)', 'service_role');

create or replace function public.inquira_care() returns void language plpgsql security definer set search_path = '' as $$
declare v public.inquira_responses;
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
  delete from public.inquira_forms where id in (select form_id from public.inquira_trash where deleted_at < now() - interval '30 days' limit 20);
  with gone as (
    delete from public.inquira_responses where id in (
      select r.id from public.inquira_forms f join public.inquira_responses r on r.form_id = f.id
      where app.whole(f.settings ->> 'retentionDays') > 0
        and r.submitted_at < now() - app.days(f.settings ->> 'retentionDays') limit 2000)
    returning form_id, partial)
  insert into app.inquira_expired as e (form_id, answers) select form_id, count(*) from gone where not partial group by 1
  on conflict (form_id) do update set answers = e.answers + excluded.answers;
  delete from public.inquira_files where id in (
    select id from public.inquira_files where response_id is null and created_at < now() - interval '2 days' limit 1000);
end $$;

select app.offer('public.inquira_care()', 'service_role');

create or replace function public.inquira_publish(p_form_id uuid) returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare
  v_form public.inquira_forms := app.inquira_form(p_form_id);
  v_last public.inquira_versions;
  v_snapshot jsonb;
  v_twice text;
begin
  if exists (select from public.inquira_trash where form_id = p_form_id) then
    raise exception 'This form is in the trash. Restore it first.' using errcode = 'PT409';
  elsif v_form.status = 'published' and exists (select from public.inquira_tests where form_id = p_form_id and status = 'running') then
    raise exception 'A test gives visitors the versions that it compares. Pause or end it first, or nobody would see your changes.' using errcode = 'PT409';
  elsif not exists (
    select from jsonb_array_elements(v_form.questions) q where q ->> 'type' <> all ('{welcome,thankyou,statement,section}'))
  then
    raise exception 'Add a question first.' using errcode = 'PT422';
  end if;
  -- Answers hold the option's words: of two that are called the same, nobody could tell which was chosen.
  select coalesce(nullif(q ->> 'title', ''), 'Untitled') into v_twice from jsonb_array_elements(v_form.questions) q
  where (select count(*) > count(distinct o) from jsonb_array_elements_text(app.list(q -> 'options')) o) limit 1;
  if v_twice is not null then
    raise exception 'Two options of “%” are called the same. Name one of them anew.', left(v_twice, 100) using errcode = 'PT422';
  end if;
  v_snapshot := jsonb_build_object('title', v_form.title, 'description', v_form.description, 'questions', v_form.questions, 'theme', v_form.theme,
    'logic_rules', v_form.logic_rules, 'settings', v_form.settings, 'language', v_form.language,
    'languages', (
      select coalesce(jsonb_agg(jsonb_build_object('code', language_code, 'name', language_name, 'nativeName', native_name) order by created_at, id), '[]')
      from public.inquira_form_languages where form_id = p_form_id and is_active),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> ''
          and exists (select from public.inquira_form_languages l where l.form_id = t.form_id and l.language_code = t.language_code and is_active)
        group by language_code) l));
  select * into v_last from public.inquira_versions where form_id = p_form_id order by version_number desc limit 1;
  if v_last.form_snapshot is distinct from v_snapshot then
    if v_last.id is not null then perform app.inquira_reword_rules(p_form_id, v_last.form_snapshot -> 'questions', v_form.questions); end if;
    insert into public.inquira_versions (form_id, version_number, form_snapshot, created_by)
    values (p_form_id, coalesce(v_last.version_number, 0) + 1, v_snapshot, auth.uid()) returning * into v_last;
  end if;
  -- Opened again, it has all its places again.
  if v_form.status = 'closed' then delete from app.inquira_expired where form_id = p_form_id; end if;
  update public.inquira_forms set status = 'published', published_at = now(), closed_at = null, version_id = v_last.id,
    slug = coalesce(slug, concat_ws('-', nullif(trim('-' from left(regexp_replace(lower(title), '[^a-z0-9]+', '-', 'g'), 40)), ''),
      left(replace(gen_random_uuid()::text, '-', ''), 10)))
  where id = p_form_id returning * into v_form;
  perform app.happened(v_form, 'published', '{}', jsonb_build_object('version', v_last.version_number));
  perform app.inquira_tell('form.published', v_form);
  return v_form;
end $$;

select app.offer('public.inquira_publish(uuid)', 'authenticated');

create or replace function public.inquira_counts(p_workspace_id uuid)
returns table (form_id uuid, views bigint, responses bigint, partials bigint, expired bigint) language sql stable set search_path = '' as $$
  select f.id, coalesce(v.views, 0), coalesce(r.responses, 0), coalesce(r.partials, 0),
    coalesce(e.answers, 0)
  from public.inquira_forms f
  left join app.inquira_expired e on e.form_id = f.id
  left join (select v.form_id, sum(v.views)::bigint as views from public.inquira_form_views v group by 1) v on v.form_id = f.id
  left join (
    select r.form_id, count(*) filter (where not r.partial) as responses, count(*) filter (where r.partial) as partials
    from public.inquira_responses r where r.workspace_id = p_workspace_id group by 1) r on r.form_id = f.id
  where f.workspace_id = p_workspace_id
$$;

select app.offer('public.inquira_counts(uuid)', 'authenticated');

create or replace function public.inquira_latest_answers(p_form_id uuid, p_question_id text)
returns table (id uuid, version_id uuid, respondent text, answer jsonb) language sql stable set search_path = '' as $$
  select r.id, r.version_id, r.respondent, r.answers -> p_question_id from public.inquira_responses r
  where r.form_id = p_form_id and not r.partial and r.answers ? p_question_id order by r.submitted_at desc, r.id limit 8
$$;

select app.offer('public.inquira_latest_answers(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create trigger words_added after insert on public.inquira_form_languages referencing new table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_changed after update on public.inquira_form_languages referencing new table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_removed after delete on public.inquira_form_languages referencing old table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_added after insert on public.inquira_translations referencing new table as worded
  for each statement execute function app.inquira_note_words();
create trigger words_changed after update on public.inquira_translations referencing new table as worded
  for each statement execute function app.inquira_note_words();
