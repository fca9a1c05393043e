-- Up to which answer the people were told whom a form's author wants to hear of them.
create table app.inquira_told (
  form_id uuid primary key references public.inquira_forms (id) on delete cascade,
  until timestamptz not null,
  told_at timestamptz not null default now()
);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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
  perform app.happened(v, 'submitted', '{}', jsonb_build_object('by', v.respondent, 'form_id', v.form_id, 'form_name', v_form.title));
  if trim(coalesce(v_form.settings ->> 'submissionAlertRecipients', '')) <> '' then
    -- Several come in one letter: an address takes five an hour.
    perform app.wake_work('inquira-alert', greatest(now() + interval '1 minute', (
      select told_at + interval '13 minutes' from app.inquira_told where form_id = v_form.id)), jsonb_build_object('form_id', v_form.id));
  end if;
  return 'sent';
end $$;

select app.offer('public.inquira_take_answers(uuid,text,text,integer,boolean,jsonb)', 'service_role');

create or replace function public.inquira_news(p_form_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('workspace_id', f.workspace_id, 'title', f.title, 'recipients', f.settings ->> 'submissionAlertRecipients',
    'until', max(r.submitted_at), 'count', count(r.id),
    'names', (array_agg(r.respondent order by r.submitted_at desc) filter (where r.respondent <> '—'))[:3])
  from public.inquira_forms f
  left join app.inquira_told t on t.form_id = f.id
  join public.inquira_responses r on r.form_id = f.id and not r.partial and r.submitted_at > coalesce(t.until, '-infinity')
  where f.id = p_form_id and f.user_id is not null group by f.id
$$;

select app.offer('public.inquira_news(uuid)', 'service_role');

create or replace function public.inquira_told_news(p_form_id uuid, p_until timestamptz) returns void
language sql security definer set search_path = '' as $$
  insert into app.inquira_told (form_id, until) values (p_form_id, p_until)
  on conflict (form_id) do update set until = excluded.until, told_at = now()
$$;

select app.offer('public.inquira_told_news(uuid,timestamptz)', 'service_role');

create or replace function public.inquira_trashed(p_workspace_id uuid) returns uuid[] language sql stable set search_path = '' as $$
  select coalesce(array_agg(t.form_id), '{}') from public.inquira_trash t join public.inquira_forms f on f.id = t.form_id
  where f.workspace_id = p_workspace_id
$$;

select app.offer('public.inquira_trashed(uuid)', 'authenticated');

create or replace function public.inquira_count_people(p_form_id uuid, p_question_id text) returns bigint
language sql stable set search_path = '' as $$
  select count(*) from public.inquira_responses where form_id = p_form_id and not partial and answers ? p_question_id
$$;

select app.offer('public.inquira_count_people(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
