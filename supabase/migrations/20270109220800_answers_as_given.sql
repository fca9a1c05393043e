-- A question that somebody passed over was not answered with 0.
alter table app.rule_kinds add column blank_is_zero boolean not null default true;
update app.rule_kinds set blank_is_zero = false where app = 'inquira';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.takes_blank_for_zero(p_table regclass) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (select from app.rule_kinds where record_table = p_table::text and not blank_is_zero)
$$;

create or replace function app.condition_sql(p_table regclass, p_condition jsonb) returns text
language plpgsql stable set search_path = '' as $$
declare
  v_field constant text := p_condition ->> 'field';
  v_value constant text := app.json_words(p_condition -> 'value');
  v_wanted constant text := quote_literal(lower(v_value collate "und-x-icu"));
  v_number constant text := app.read_number_sql(quote_literal(v_value));
  v_column text;
  v_type text;
  v_text text := '''''';
  v_amount text;
  v_moment text;
  v_sql text;
begin
  select quote_ident(attname), case when typcategory = 'A' then 'list' else typname end into v_column, v_type
  from pg_attribute a join pg_type t on t.oid = a.atttypid
  where attrelid = p_table and attnum > 0 and not attisdropped
    and attname = case when v_field like 'custom\_fields.%' then 'custom_fields' else v_field end
    and has_column_privilege('authenticated', p_table, attnum, 'select');
  if v_field like 'custom\_fields.%' and v_type = 'jsonb' then
    -- As app.json_words has them, without a call for each of fifty thousand rows.
    v_text := format($f$case coalesce(jsonb_typeof(r.custom_fields -> %1$L), 'null') when 'null' then '' when 'string' then r.custom_fields ->> %1$L
      when 'number' then trim_scale((r.custom_fields ->> %1$L)::numeric)::text else app.json_words(r.custom_fields -> %1$L) end$f$, substr(v_field, 15));
  elsif v_column is not null then
    v_text := format(case
      when v_type = 'list' then 'coalesce(array_to_string(r.%s, '','', ''''), '''')'
      when v_type = 'jsonb' then 'app.json_words(r.%s)'
      when v_type in ('int2', 'int4', 'int8', 'numeric') then 'coalesce(trim_scale(r.%s::numeric)::text, '''')'
      when v_type in ('date', 'timestamptz') then 'coalesce(to_jsonb(r.%s) #>> ''{}'', '''')'
      else 'coalesce(r.%s::text, '''')'
    end, v_column);
  end if;
  v_amount := case when v_type in ('int2', 'int4', 'int8', 'numeric') then format('coalesce(r.%s, 0)::float8', v_column) else app.read_number_sql(v_text) end;
  if v_field like 'custom\_fields.%' and not app.takes_blank_for_zero(p_table) then
    v_amount := format('case when %s <> '''' then %s end', v_text, v_amount);
  end if;
  v_moment := case v_type
    when 'timestamptz' then 'r.' || v_column
    when 'date' then format('r.%s::timestamp at time zone ''UTC''', v_column)
    else format('app.read_moment(%s)', v_text)
  end;

  v_sql := case p_condition ->> 'operator'
    when 'equals' then '%1$s = %2$s'
    when 'not_equals' then '%1$s <> %2$s'
    when 'contains' then 'strpos(%1$s, %2$s) > 0'
    when 'not_contains' then 'strpos(%1$s, %2$s) = 0'
    when 'starts_with' then 'starts_with(%1$s, %2$s)'
    when 'ends_with' then 'right(%1$s, length(%2$s)) = %2$s'
  end;
  if v_sql is not null then return format(v_sql, format('lower(%s collate "und-x-icu")', v_text), v_wanted); end if;

  v_sql := case p_condition ->> 'operator'
    when 'greater_than' then format('%s > %s', v_amount, v_number)
    when 'less_than' then format('%s < %s', v_amount, v_number)
    when 'between' then format('%s between %s and %s', v_amount, v_number,
      case when p_condition ->> 'value2' is null then v_number
        else app.read_number_sql(quote_literal(app.json_words(p_condition -> 'value2'))) end)
    when 'is_set' then v_text || ' <> '''''
    when 'is_not_set' then v_text || ' = '''''
    when 'before' then format('%s < %L::timestamptz', v_moment, app.read_moment(v_value))
    when 'after' then format('%s > %L::timestamptz', v_moment, app.read_moment(v_value))
    when 'in_last_days' then format('extract(epoch from now() - %s) / 86400 <= %s', v_moment, v_number)
    when 'not_in_last_days' then format('%s in ('''', ''0'', ''false'') or extract(epoch from now() - %s) / 86400 > %s',
      v_text, v_moment, v_number)
    else 'true'
  end;
  return format('coalesce(%s, false)', v_sql);
end $$;

create or replace function app.stop_rule_of_former(p_rule_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.rules set is_active = false,
    problem = 'Whoever wrote this rule has left. Look at it and switch it on: it then acts in your name.' where id = p_rule_id;
  perform app.tell_of_rule(p_rule_id);
end $$;

create or replace function public.settle_rule_run(p_run_id uuid, p_stood_at text, p_act jsonb, p_move jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  v_run public.rule_runs;
  v_rule public.rules;
  v_kind app.rule_kinds;
  v_status text := case when p_move ->> 'next' is null then 'completed' else 'active' end;
  v_error text := p_move ->> 'error';
  v_due timestamptz := coalesce((p_move ->> 'due_at')::timestamptz, now());
  v_is_here boolean;
begin
  -- The rule first, as whoever switches it off has it first and then its runs.
  select * into v_rule from public.rules where id = (select rule_id from public.rule_runs where id = p_run_id) for no key update;
  select * into v_run from public.rule_runs where id = p_run_id and status = 'active' and coalesce(step, '') = p_stood_at for update;
  if v_run.id is null then return; end if;
  select * into strict v_kind from app.rule_kinds where app = v_rule.app;
  if not exists (
    select from public.workspace_members where workspace_id = v_run.workspace_id and user_id = v_run.author_id and role <> 'guest')
  then
    if v_rule.written_by is distinct from v_run.author_id then
      -- Somebody else answers for the rule, but not for what was begun in another's name.
      update public.rule_runs set status = 'ended', error = 'Whoever this was done for has left.' where id = v_run.id;
    else
      perform app.stop_rule_of_former(v_rule.id);
    end if;
    return;
  end if;

  perform app.act_as(v_run.author_id);
  execute format('select exists (select from %s where id = $1)', v_kind.record_table) into v_is_here using v_run.record_id;
  if v_is_here and v_error is null and p_act ? 'action' then
    begin
      perform app.follow_rule(v_run.chain_id, v_run.round, v_rule.name);
      execute format('select %s($1, $2, $3, $4)', v_kind.act)
      using v_run.record_id, p_act ->> 'action', coalesce(p_act -> 'settings', '{}'), v_run.details;
    exception
      when sqlstate 'PT429' then
        -- Too many letters for now: this step is done later.
        p_move := jsonb_build_object('next', p_act ->> 'id', 'state', 'paused');
        v_status := 'active';
        v_due := now() + interval '1 hour';
      when others then v_error := sqlerrm;
    end;
    perform app.follow_rule();
  end if;
  perform app.act_as(null);
  if not v_is_here then
    -- Deleted meanwhile, or never for its author's eyes. Then nothing of it may stay: that it met the conditions tells what it holds.
    update public.rule_runs set status = 'ended' where id = v_run.id and step is not null;
    delete from public.rule_runs where id = v_run.id and step is null;
    return;
  end if;
  if v_error is not null and p_move ->> 'state' <> 'retrying' then v_status := 'failed'; end if;

  update public.rule_runs set step = p_move ->> 'next', woken = case p_move ->> 'state' when 'paused' then 'time' end,
    tries = case p_move ->> 'state' when 'retrying' then tries + 1 else 0 end, due_at = v_due, error = v_error, status = v_status
  where id = v_run.id and status = 'active';
  update public.rules set run_count = run_count + (v_run.step is null)::int, last_run_at = now(),
    problem = case v_status when 'failed' then v_error when 'completed' then null else problem end
  where id = v_rule.id;
  if v_status = 'active' and v_due > now() then
    perform public.schedule_work('rule', jsonb_build_object('run_id', v_run.id, 'lane', v_run.record_id), v_due);
  elsif v_status = 'failed' and v_rule.problem is distinct from v_error then
    perform app.tell_of_rule(v_rule.id);
  end if;
  delete from public.rule_runs where rule_id = v_rule.id and created_at < now() - interval '90 days' and status <> 'active';
end $$;

select app.offer('public.settle_rule_run(uuid,text,jsonb,jsonb)', 'service_role');

create or replace function app.inquira_hand_on(p_workspace_id uuid, p_author_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_next uuid := app.first_here(p_workspace_id, variadic array(
    select user_id from public.inquira_members
    where workspace_id = p_workspace_id and owner_id = p_author_id and role = 'editor' order by created_at, id));
  v_rule public.rules;
begin
  if v_next is null or v_next = p_author_id then
    -- The owner goes, and an admin looks after the workspace.
    select user_id into v_next from public.workspace_members
    where workspace_id = p_workspace_id and user_id <> p_author_id and role in ('owner', 'admin') order by role = 'owner' desc, created_at, user_id limit 1;
  end if;
  delete from public.inquira_members where workspace_id = p_workspace_id and p_author_id in (owner_id, user_id);
  if v_next is null then return; end if;
  update public.inquira_forms set user_id = v_next where workspace_id = p_workspace_id and user_id = p_author_id;
  -- Nobody but its author sees a workflow, and one that stopped for good would be missed by those who answer.
  for v_rule in
    update public.rules set written_by = v_next where workspace_id = p_workspace_id and app = 'inquira' and written_by = p_author_id returning *
  loop
    if v_rule.is_active then perform app.stop_rule_of_former(v_rule.id); end if;
  end loop;
  update public.inquira_trash set deleted_by = v_next
  where deleted_by = p_author_id and form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id and user_id = v_next);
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
      -- What a form is written in by now may have been a further language before.
      from public.inquira_form_languages where form_id = p_form_id and is_active and language_code <> v_form.language),
    'translations', (
      select coalesce(jsonb_object_agg(language_code, texts), '{}') from (
        select language_code, jsonb_object_agg(string_key, string_value) as texts from public.inquira_translations t
        where form_id = p_form_id and string_value <> '' and language_code <> v_form.language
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

create or replace function public.inquira_languages(p_workspace_id uuid)
returns table (form_id uuid, language_code text, is_active boolean, string_keys text[], changed_at timestamptz)
language sql stable set search_path = '' as $$
  select l.form_id, l.language_code, l.is_active, coalesce(t.string_keys, '{}'), t.changed_at
  from public.inquira_forms f join public.inquira_form_languages l on l.form_id = f.id
  left join lateral (
    select array_agg(string_key) filter (where trim(string_value) <> '') as string_keys, max(updated_at) as changed_at
    from public.inquira_translations where form_id = l.form_id and language_code = l.language_code) t on true
  where f.workspace_id = p_workspace_id and f.user_id = auth.uid() and l.language_code <> f.language
  order by l.form_id, l.language_code
$$;

select app.offer('public.inquira_languages(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
