-- Questions, notes and judgements belong to tests and candidates of their own workspace. Candidates know the ids of the tests
-- that they take, and each account has a workspace in which it may write questions.
delete from public.examora_questions q using public.examora_tests t where t.id = q.test_id and t.workspace_id <> q.workspace_id;
delete from public.examora_candidate_notes n using public.examora_candidates c where c.id = n.candidate_id and c.workspace_id <> n.workspace_id;
delete from public.examora_scorecards s using public.examora_candidates c where c.id = s.candidate_id and c.workspace_id <> s.workspace_id;
delete from public.examora_scorecards s using public.examora_assessments a where a.id = s.assessment_id and a.workspace_id <> s.workspace_id;
alter table public.examora_tests add unique (id, workspace_id);
alter table public.examora_candidates add unique (id, workspace_id);
alter table public.examora_assessments add unique (id, workspace_id);
alter table public.examora_questions drop constraint examora_questions_test_id_fkey,
  add foreign key (test_id, workspace_id) references public.examora_tests (id, workspace_id) on delete cascade;
alter table public.examora_candidate_notes drop constraint examora_candidate_notes_candidate_id_fkey,
  add foreign key (candidate_id, workspace_id) references public.examora_candidates (id, workspace_id) on delete cascade;
alter table public.examora_scorecards drop constraint examora_scorecards_candidate_id_fkey, drop constraint examora_scorecards_assessment_id_fkey,
  add foreign key (candidate_id, workspace_id) references public.examora_candidates (id, workspace_id) on delete cascade,
  add foreign key (assessment_id, workspace_id) references public.examora_assessments (id, workspace_id) on delete cascade;

-- Whoever names the press that made a booking gets its guest's link: it is the guest's alone, and no host's.
select app.hide_columns('public.bookings', 'token', 'was_confirmed', 'request_id');

alter table public.daymark_connections add tried_at timestamptz;
select app.keep_days_readable('public.daymark_connections');

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function meetings_to_remind();

create or replace function app.days(p_text text) returns interval language sql immutable set search_path = '' as $$
  select least(app.whole(p_text), 36500) * interval '1 day'
$$;

create or replace function public.note_busy_times(p_connection_id uuid, p_times jsonb, p_error text default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_user_id uuid;
  v_times constant jsonb := (select coalesce(jsonb_agg(t order by t), '[]') from jsonb_array_elements(p_times) t);
begin
  update public.daymark_connections set error = left(p_error, 500), tried_at = now(), read_at = case when p_error is null then now() else read_at end
  where id = p_connection_id returning user_id into v_user_id;
  -- Without an answer, what is known holds.
  if v_user_id is null or p_error is not null then return; end if;
  -- What hasn't changed makes nobody's booking begin anew.
  if v_times = (
    select coalesce(jsonb_agg(t order by t), '[]') from (
      select jsonb_build_array((extract(epoch from starts_at) * 1000)::bigint, (extract(epoch from ends_at) * 1000)::bigint) as t
      from public.daymark_busy_times where connection_id = p_connection_id) b) then return; end if;
  delete from public.daymark_busy_times where connection_id = p_connection_id;
  insert into public.daymark_busy_times (connection_id, user_id, starts_at, ends_at)
  select p_connection_id, v_user_id, to_timestamp((t ->> 0)::numeric / 1000), to_timestamp((t ->> 1)::numeric / 1000)
  from jsonb_array_elements(v_times) t where (t ->> 1)::numeric > (t ->> 0)::numeric;
  perform app.daymark_touch(array[v_user_id]);
end $$;

select app.offer('public.note_busy_times(uuid,jsonb,text)', 'service_role');

create or replace function public.meetings_to_remind(p_after uuid default null) returns setof public.workspace_meetings
language sql stable security definer set search_path = '' as $$
  select * from public.workspace_meetings
  where (p_after is null or id > p_after) and reminder_minutes is not null and (recurrence_type = 'none' and starts_at > now() and reminded_until is null
    or recurrence_type <> 'none' and coalesce(recurrence_end_date >= now()::date - 1, true))
  order by id limit 1000
$$;

select app.offer('public.meetings_to_remind(uuid)', 'service_role');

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

  -- Once, so many days before the end, and never right after the invitation itself.
  for i in
    select n.* from public.examora_invitations n
    where n.status in ('sent', 'opened') and n.expires_at between now() and now() + interval '31 days' and n.reminded_at is null
      and app.examora_setting(n.workspace_id, 'sendReminders') = 'true'
      and n.expires_at <= now() + coalesce(app.days(app.examora_setting(n.workspace_id, 'reminderDays')), interval '3 days')
      and n.created_at < now() - interval '1 day' limit 1000 for update skip locked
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

create or replace function app.examora_visit(i public.examora_invitations) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  a public.examora_assessments;
  v_closed text;
  v_shows boolean;
  v jsonb;
begin
  select * into a from public.examora_assessments where id = i.assessment_id;
  v_closed := app.examora_closed(i, a);
  if v_closed is not null then return jsonb_build_object('state', 'closed', 'reason', v_closed); end if;
  -- A result is for the candidate where each of the tests allows it.
  select bool_and(coalesce(settings ->> 'show_results', 'false') = 'true') into v_shows
  from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p);
  v := jsonb_build_object(
    'id', i.id, 'workspace_id', i.workspace_id, 'title', a.title, 'description', a.description,
    'company', coalesce(nullif(a.branding ->> 'companyName', ''), nullif(app.examora_setting(i.workspace_id, 'companyName'), ''),
      (select name from public.workspaces where id = i.workspace_id)),
    'color', coalesce(a.branding ->> 'color', app.examora_setting(i.workspace_id, 'accentColor')), 'logo', app.examora_logo(i.workspace_id),
    'name', (select name from public.examora_candidates where id = i.candidate_id), 'now', clock_timestamp(),
    'notes', app.examora_notes(a),
    'request', (select jsonb_build_object('status', status, 'accommodations', accommodations, 'note', notes)
      from public.examora_requests where invitation_id = i.id order by requested_at desc limit 1),
    'granted', (select coalesce(jsonb_agg(distinct name), '[]') from public.examora_requests r, unnest(accommodations) name where invitation_id = i.id and status = 'approved'));
  if i.status in ('sent', 'opened') then
    return v || jsonb_build_object('state', case when a.scheduled_start > now() then 'early' else 'ready' end, 'starts_at', a.scheduled_start,
      'expires_at', least(i.expires_at, a.scheduled_end), 'welcome', coalesce(nullif(a.welcome_message, ''), app.examora_setting(i.workspace_id, 'customWelcome')),
      'minutes', (select case when not coalesce(bool_or(r.is_unlimited), false) then floor(t.minutes * coalesce(max(r.factor), 1) + coalesce(max(r.extra_minutes), 0) + i.extra_minutes) end
        from (select coalesce(a.time_limit, (select sum(duration_minutes) from public.examora_tests where id::text in (select p ->> 'test_id' from jsonb_array_elements(a.tests) p))) as minutes) t
        left join public.examora_requests r on r.invitation_id = i.id and r.status = 'approved' group by t.minutes),
      'sections', (select jsonb_agg(jsonb_build_object('title', t.title, 'questions', t.question_count) order by n)
        from jsonb_array_elements(a.tests) with ordinality e (p, n)
          join public.examora_tests t on t.id::text = p ->> 'test_id' and t.workspace_id = a.workspace_id));
  elsif app.examora_is_over(i) then
    return v || jsonb_build_object('state', 'done', 'completion', a.completion_message, 'ended_by', coalesce(i.ended_by, 'time'),
      'result', case when (v_shows or app.examora_setting(i.workspace_id, 'showResultsToCandidate') = 'true') and i.score is not null
        then jsonb_build_object('percentage', i.score, 'passed', i.passed) end);
  end if;
  return v || jsonb_build_object('state', 'running', 'ends_at', i.ends_at,
    'paper', (select shown from public.examora_papers where id = i.paper_id),
    'answers', (select coalesce(jsonb_object_agg(question_id, jsonb_build_object('answer', answer, 'isFlagged', is_flagged, 'writer', writer, 'step', step)), '{}')
      from public.examora_responses where invitation_id = i.id));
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
      select told_at + interval '13 minutes' from app.inquira_told where form_id = v_form.id)), jsonb_build_object('form_id', v_form.id));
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
  delete from public.inquira_responses where id in (
    select r.id from public.inquira_forms f join public.inquira_responses r on r.form_id = f.id
    where app.whole(f.settings ->> 'retentionDays') > 0
      and r.submitted_at < now() - app.days(f.settings ->> 'retentionDays') limit 2000);
  delete from public.inquira_files where id in (
    select id from public.inquira_files where response_id is null and created_at < now() - interval '2 days' limit 1000);
end $$;

select app.offer('public.inquira_care()', 'service_role');

create or replace function app.pactora_shorten_log(p_workspace_id uuid) returns void language sql security definer set search_path = '' as $$
  delete from public.history
  where workspace_id = p_workspace_id and app = 'pactora'
    and created_at < now() - app.days(app.pactora_setting(p_workspace_id, 'perm.dataRetentionDays'))
$$;

create or replace function app.pactora_guard_file() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.pactora_contracts c where id = coalesce(new.contract_id, old.contract_id)
      and (status = 'pending_signature' or execution_date is not null
        or exists (select from public.pactora_parties where contract_id = c.id and signing_status = 'signed'))
      and case when tg_op = 'INSERT' then exists (select from public.pactora_attachments where contract_id = c.id and kind = 'contract')
        else coalesce((old.created_at at time zone app.workspace_zone(workspace_id))::date <= execution_date, true) end)
  then
    raise exception 'This contract is out to be signed, or signed: its file stays as it is.' using errcode = 'PT409', detail = 'out';
  end if;
  return coalesce(new, old);
end $$;

create or replace function public.settle_patternly_purchase(p_id uuid, p_facts jsonb) returns text language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_purchases;
  v_returned int := coalesce((p_facts ->> 'returned')::int, 0);
  -- Their bank holds the money until that is decided, and nobody gets it back twice.
  v_is_disputed constant boolean := coalesce((p_facts ->> 'disputed')::boolean, false);
  v_is_vain boolean;
  v_copies uuid[];
  v_template public.patternly_templates;
begin
  select * into v from public.patternly_purchases where id = p_id for update;
  if v.id is null then return null; end if;
  if p_facts ->> 'state' = 'ended' and v.status = 'open' then
    update public.patternly_purchases set status = 'ended' where id = v.id;
  end if;
  if p_facts ->> 'state' is distinct from 'paid' then return null; end if;
  if (p_facts ->> 'amount')::int <> v.price_minor or upper(p_facts ->> 'currency') <> v.currency then
    raise exception 'The payment for % is % %, and % % was asked for.', v.id, p_facts ->> 'amount', p_facts ->> 'currency', v.price_minor, v.currency;
  end if;

  if v.status in ('open', 'ended') then
    perform pg_advisory_xact_lock(hashtextextended(v.template_id::text || v.workspace_id, 0));
    v_is_vain := not exists (select from public.patternly_listings where template_id = v.template_id) or exists (select from public.patternly_purchases
      where template_id = v.template_id and workspace_id = v.workspace_id and status in ('paid', 'refunding'));
    update public.patternly_purchases set status = case when v_is_vain then 'refunded' else 'paid' end, paid_at = now(),
      payment_id = p_facts ->> 'payment', charge_id = p_facts ->> 'charge', refunded_at = case when v_is_vain then now() end
    where id = v.id returning * into v;
    if v_is_vain then return case when v_returned < v.price_minor and not v_is_disputed then 'refund' end; end if;
    if v.seller_workspace_id is not null then
      insert into public.patternly_earnings (purchase_id, workspace_id, currency, gross_minor, royalty_minor)
      values (v.id, v.seller_workspace_id, v.currency, v.price_minor, v.royalty_minor) on conflict do nothing;
      select * into v_template from public.patternly_templates where id = v.template_id;
      perform app.notify(v_template, 'sold', array(
        select user_id from public.workspace_members where workspace_id = v.seller_workspace_id and role in ('owner', 'admin')),
        jsonb_build_object('notice', format('“%s” was sold', v_template.title), 'place', 'templates/insights/earnings'));
    end if;
  end if;

  -- The seller's part goes back with the buyer's money.
  update public.patternly_purchases set returned_minor = greatest(returned_minor, v_returned) where id = v.id returning * into v;
  update public.patternly_earnings set reversed_minor = case
      when v.status in ('refunding', 'refunded') or v_is_disputed then royalty_minor
    else least(royalty_minor, ceil(royalty_minor::numeric * v.returned_minor / v.price_minor)::int) end
  where purchase_id = v.id;
  if v.returned_minor >= v.price_minor and v.status <> 'refunded' then
    update public.patternly_purchases set status = 'refunded', refunded_at = now() where id = v.id;
    select array_agg(id) into v_copies from public.patternly_templates where purchase_id = v.id;
    delete from public.patternly_templates where id = any (v_copies);
  end if;
  return case when v.status in ('refunding', 'refunded') and v.returned_minor < v.price_minor and not v_is_disputed then 'refund' end;
end $$;

select app.offer('public.settle_patternly_purchase(uuid,jsonb)', 'service_role');

create or replace function public.open_record_text(p_table text, p_record_id uuid, p_content jsonb default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_id uuid;
  v_open uuid[];
  v_workspace_id uuid;
  v_says jsonb;
begin
  select id into v_id from public.scrivana_documents where record_table = p_table and record_id = p_record_id;
  if v_id is not null then return v_id; end if;
  execute format('select %s(array[$1], true)', (select opens from app.record_texts where record_table = p_table)) into v_open using p_record_id;
  if not p_record_id = any (v_open) then return null; end if;
  v_says := app.record_says(p_table, p_record_id);
  -- What was signed without a text gets none afterwards.
  if (v_says ->> 'is_locked')::boolean then return null; end if;
  execute format('select workspace_id from public.%I where id = $1', p_table) into v_workspace_id using p_record_id;
  insert into public.scrivana_documents (workspace_id, record_table, record_id, content) values (v_workspace_id, p_table, p_record_id, p_content)
  -- Two windows may open it at once.
  on conflict (record_id, record_table) do nothing returning id into v_id;
  if v_id is null then return public.open_record_text(p_table, p_record_id); end if;
  if v_says -> 'recipients' <> '[]' then perform public.add_scrivana_recipients(v_id, v_says -> 'recipients'); end if;
  return v_id;
end $$;

select app.offer('public.open_record_text(text,uuid,jsonb)', 'authenticated');

create or replace function public.versalo_concordance(
  p_workspace_id uuid, p_term text, p_in text, p_from text default null, p_to text default null, p_part int default 0
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_pattern constant text := '%' || regexp_replace(trim(p_term), '([\\%_])', '\\\1', 'g') || '%';
  v_table constant regclass := case p_in when 'segments' then 'public.versalo_segments' else 'public.versalo_translation_memory' end;
  -- Blocks of the table.
  v_size constant int := 3000;
  v_start constant tid := format('(%s,0)', p_part::bigint * v_size);
  v_end constant tid := format('(%s,0)', (p_part::bigint + 1) * v_size);
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_term) = '' or p_part < 0 or p_part > 100000 or p_part::bigint * v_size >= greatest(1, pg_relation_size(v_table) / 8192) then return null; end if;
  if p_in = 'segments' then
    return (
      select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select s.id, 'segment' as source, s.source_text, s.target_text, f.source_language, t.language as target_language, p.name as project_name,
          f.original_name as file_name, s.status, s.created_at, t.id as translation_id
        from (
          select * from public.versalo_segments where ctid >= v_start and ctid < v_end and (source_text ilike v_pattern or target_text ilike v_pattern)
        ) s join public.versalo_translations t on t.id = s.translation_id
        join public.versalo_files f on f.id = t.file_id join public.versalo_projects p on p.id = t.project_id
        where t.workspace_id = p_workspace_id and t.is_open and t.language = coalesce(p_to, t.language) and f.source_language = coalesce(p_from, f.source_language)
        limit 200
      ) r);
  end if;
  return (
    select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
      select m.id, 'tm' as source, m.source_text, m.target_text, m.source_language, m.target_language, p.name as project_name,
        m.quality_score, m.usage_count, m.created_at
      from (
        select * from public.versalo_translation_memory where ctid >= v_start and ctid < v_end and workspace_id = p_workspace_id
          and (source_text ilike v_pattern or target_text ilike v_pattern)
      ) m left join public.versalo_projects p on p.id = m.project_id and p.workspace_id = m.workspace_id
      where m.source_language = coalesce(p_from, m.source_language) and m.target_language = coalesce(p_to, m.target_language)
      order by m.usage_count desc limit 200
    ) r);
end $$;

select app.offer('public.versalo_concordance(uuid,text,text,text,text,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- What people sign is what was approved, also where the contract came as a file.
create trigger guard_file before insert on public.pactora_attachments for each row
  when (current_user = 'authenticated' and new.kind = 'contract') execute function app.pactora_guard_file();
create trigger guard_gone_file before delete on public.pactora_attachments for each row
  when (current_user = 'authenticated' and old.kind = 'contract') execute function app.pactora_guard_file();

-- Who accepted which change of a contract remains known: only one that nobody has decided about is taken back.
create policy keep_settled on public.pactora_redlines as restrictive for delete to authenticated using (status = 'pending');
create policy keep_settled on public.pactora_negotiation_rounds as restrictive for delete to authenticated
  using (id not in (select round_id from public.pactora_redlines where status <> 'pending'));
