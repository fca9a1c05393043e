-- What each person who is told of a form's answers has heard of. The former marks hold for all of them.
alter table app.inquira_told add column recipient text not null default '';
alter table app.inquira_told drop constraint inquira_told_pkey, add primary key (form_id, recipient);
alter table app.inquira_told alter column recipient drop default;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function examora_running(uuid);

drop function inquira_told_news(uuid,timestamp with time zone);

drop function inquira_news(uuid);

create or replace function app.when_given_up(p_kind text, p_ender text, p_subject text) returns void
language plpgsql set search_path = '' as $$
begin
  perform format('%s(uuid,text)', p_ender)::regprocedure;
  execute format('create trigger %I after update of status on public.due_work for each row
    when (new.status = ''failed'' and old.status <> ''failed'' and new.kind = %L) execute function app.end_given_up(%L, %L)',
    'end_' || p_kind, p_kind, p_ender, p_subject);
end $$;

create or replace function app.end_given_up() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  execute format('select %s($1, $2)', tg_argv[0]) using (new.payload ->> tg_argv[1])::uuid, new.last_error;
  return null;
exception when others then
  -- Everybody else's work goes on.
  raise warning '%', sqlerrm;
  return null;
end $$;

create or replace function public.examora_running(p_workspace_id uuid) returns table (
  id uuid, candidate text, assessment text, started_at timestamptz, ends_at timestamptz, seen_at timestamptz, device text, answered bigint, questions int, signals bigint, total int
) language sql stable set search_path = '' as $$
  select i.id, c.name, a.title, i.started_at, i.ends_at, i.seen_at, i.device,
    (select count(*) from public.examora_responses where invitation_id = i.id and not app.examora_is_blank(answer)), cardinality(p.question_ids),
    (select count(*) from public.examora_signals where invitation_id = i.id), i.total
  from (select *, count(*) over ()::int as total from (select id, candidate_id, assessment_id, paper_id, started_at, ends_at, seen_at, device from public.examora_invitations
    where workspace_id = p_workspace_id and status = 'started') s order by started_at desc limit 500) i
  join public.examora_candidates c on c.id = i.candidate_id join public.examora_assessments a on a.id = i.assessment_id join public.examora_papers p on p.id = i.paper_id
  order by i.started_at desc
$$;

select app.offer('public.examora_running(uuid)', 'authenticated');

create or replace function app.hand_on_recordings(p_workspace_id uuid, p_author_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.gatheron_recordings set created_by = app.heir_of(p_workspace_id, p_author_id)
  where workspace_id = p_workspace_id and created_by = p_author_id and is_private
$$;

create or replace function app.recorder_leaves() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or new.role = 'guest' then perform app.hand_on_recordings(old.workspace_id, old.user_id); end if;
  return null;
end $$;

create or replace function app.see_off_recorder() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.hand_on_recordings(workspace_id, old.id) from public.workspace_members where user_id = old.id;
  return old;
end $$;

create or replace function app.heraldo_fail_export(p_export_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  update public.heraldo_exports set status = 'failed', error_message = p_reason where id = p_export_id and status in ('pending', 'processing')
$$;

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
  update public.inquira_files set response_id = v.id
  where form_id = v_form.id and visit = p_visit and response_id is null and v.answers::text like '%' || id || '%';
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

create or replace function public.juriva_has_begun(p_workspace_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select p_workspace_id = any (app.my_workspaces('editor')) and (exists (select from public.juriva_matters where workspace_id = p_workspace_id)
    or exists (select from app.juriva_numbers where workspace_id = p_workspace_id))
$$;

select app.offer('public.juriva_has_begun(uuid)', 'authenticated');

create or replace function app.patternly_end_run(p_run_id uuid, p_reason text) returns void language sql security definer set search_path = '' as $$
  select public.keep_patternly_rows(p_run_id, jsonb_agg(jsonb_build_object('id', id, 'error', coalesce(p_reason, 'It was stopped.'))))
  from public.patternly_bulk_run_items where bulk_run_id = p_run_id and status = 'waiting' having count(*) > 0
$$;

create or replace function app.versalo_said(p_text text) returns text language sql immutable parallel safe set search_path = '' as $$
  select md5(lower(btrim(p_text, E' \t\r\n')))
$$;

create or replace function public.versalo_known_segments(p_translation_id uuid) returns uuid[]
language plpgsql stable security definer set search_path = '' as $$
declare
  v record;
begin
  select t.id, t.workspace_id, t.project_id, f.source_language, t.language, f.created_at into v
  from public.versalo_translations t join public.versalo_files f on f.id = t.file_id
  where t.id = p_translation_id and t.is_open and t.workspace_id = any (app.my_workspaces());
  if v.id is null then raise exception 'You may not read this, or it is gone.' using errcode = '42501'; end if;
  return array(
    select s.id from public.versalo_segments s where s.translation_id = v.id and exists (
      select from public.versalo_translation_memory m where m.workspace_id = v.workspace_id and m.source_language = v.source_language
        and m.target_language = v.language and app.versalo_said(m.source_text) = app.versalo_said(s.source_text) and m.quality_score > 0
        and (m.created_at < v.created_at or m.project_id is distinct from v.project_id or exists (
          select from app.versalo_remembered r join public.versalo_segments o on o.id = r.segment_id where r.memory_id = m.id and o.translation_id <> v.id))));
end $$;

select app.offer('public.versalo_known_segments(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

create index on public.versalo_translation_memory (workspace_id, source_language, target_language, app.versalo_said(source_text));

create trigger hand_on_recordings after delete or update of role on public.workspace_members for each row execute function app.recorder_leaves();
create trigger hand_on_recordings before delete on auth.users for each row execute function app.see_off_recorder();
update public.gatheron_recordings r set created_by = app.heir_of(workspace_id, coalesce(created_by, gen_random_uuid()))
where is_private and not exists (select from public.workspace_members where workspace_id = r.workspace_id and user_id = r.created_by and role <> 'guest');

-- Who of a workspace's members is here now: for each other alone, and not for guests.
create policy "members- heard" on realtime.messages for select to authenticated
  using ((select app.topic_record('members-')) = any ((select app.my_workspaces())::uuid[]));
create policy "members- spoken" on realtime.messages for insert to authenticated
  with check ((select app.topic_record('members-')) = any ((select app.my_workspaces())::uuid[]));

select app.when_given_up('heraldo-send', 'public.heraldo_fail_job', 'job_id'), app.when_given_up('heraldo-export', 'app.heraldo_fail_export', 'export_id'),
  app.when_given_up('patternly-run', 'app.patternly_end_run', 'run_id'), app.when_given_up('versalo-machine', 'public.versalo_end_machine', 'run_id');
