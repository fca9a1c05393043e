-- Whoever left themselves comes back by themselves alone, not with the next import.
create or replace function app.heraldo_guard_subscriber() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_left timestamptz;
begin
  if tg_op = 'UPDATE' and not (old.unsubscribed_at is not null and new.unsubscribed_at is null or lower(new.email) <> lower(old.email)) then return new; end if;
  if not app.is_address(new.email) then
    raise exception '“%” is no e-mail address.', new.email using errcode = 'PT422';
  end if;
  select created_at into v_left from public.heraldo_suppressions
  where workspace_id = new.workspace_id and entry_type = 'email' and value = lower(new.email) and source = 'reader';
  if found and new.unsubscribed_at is null then new.unsubscribed_at := v_left; end if;
  return new;
end $$;

-- What readers chose holds for their address: it comes back with it, should somebody delete and import them.
create or replace function app.heraldo_keep_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into app.heraldo_kept_choices (workspace_id, email, choices)
  select w.id, lower(old.email), to_jsonb(p) from public.heraldo_subscriber_preferences p
  -- One that is being deleted itself takes everything along.
  join public.workspaces w on w.id = p.workspace_id where p.subscriber_id = old.id
  on conflict (workspace_id, email) do update set choices = excluded.choices;
  return case tg_op when 'DELETE' then old else new end;
end $$;

create or replace function app.heraldo_bring_choices() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.heraldo_subscriber_preferences
  select (jsonb_populate_record(null::public.heraldo_subscriber_preferences, k.choices || jsonb_build_object('subscriber_id', a.id))).*
  from added a join app.heraldo_kept_choices k on k.workspace_id = a.workspace_id and k.email = lower(a.email);
  return null;
end $$;

-- People write domains as they stand in addresses, "@example.com", and what matches nobody would stop no mail. What a mail
-- server said of an address is noted as it is.
create or replace function app.heraldo_guard_suppression() returns trigger language plpgsql set search_path = '' as $$
begin
  new.value := lower(trim(new.value));
  if new.entry_type = 'email' and new.value like '@%' then new.entry_type := 'domain'; end if;
  if new.entry_type = 'domain' then new.value := ltrim(new.value, '@'); end if;
  if current_user = 'authenticated' and (case new.entry_type when 'email' then not app.is_address(new.value)
    when 'domain' then new.value !~ '^[^[:space:][:punct:]]([^[:space:][:punct:]]|[-.])*\.([^[:space:][:punct:]]|-)+$' else false end) then
    raise exception '“%” is no %.', new.value, case new.entry_type when 'email' then 'e-mail address' else 'domain, such as example.com' end using errcode = 'PT422';
  end if;
  return new;
end $$;

-- Whoever leaves by any letter, also one of another app, is unsubscribed here too.
create or replace function app.heraldo_mark_left() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_subscribers set unsubscribed_at = now()
  where workspace_id = new.workspace_id and lower(email) = new.value and unsubscribed_at is null;
  return null;
end $$;

create or replace function app.heraldo_count_members() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_audiences a set subscriber_count = subscriber_count + n * case tg_op when 'INSERT' then 1 else -1 end
  from (select audience_id, count(*) as n from changed group by 1) c where a.id = c.audience_id;
  return null;
end $$;

-- Whoever was asked whether they want mail and never said so isn't written to because somebody takes them out of the list
-- that asked, or deletes it.
create or replace function app.heraldo_keep_unconfirmed() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  insert into app.heraldo_unconfirmed (subscriber_id)
  select distinct r.id from gone join public.heraldo_subscribers r on r.id = gone.subscriber_id
  where gone.confirmed_at is null and gone.joined_at = r.created_at
    and not exists (select from public.heraldo_audience_subscribers a where a.subscriber_id = r.id and a.confirmed_at is not null)
  on conflict do nothing;
  return null;
end $$;

-- Adds readers to an audience. One that asks its readers first writes to them and waits for their answer.
create or replace function public.heraldo_add_to_audience(p_audience_id uuid, p_subscriber_ids uuid[]) returns int
language plpgsql security definer set search_path = '' as $$
declare v_audience public.heraldo_audiences;
begin
  select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  return app.heraldo_join(v_audience, p_subscriber_ids);
end $$;
select app.offer('public.heraldo_add_to_audience(uuid,uuid[])', 'authenticated');

create or replace function app.heraldo_join(p_audience public.heraldo_audiences, p_subscriber_ids uuid[]) returns int
language plpgsql set search_path = '' as $$
declare v_count int;
begin
  insert into public.heraldo_audience_subscribers (audience_id, workspace_id, subscriber_id, confirmed_at)
  select p_audience.id, p_audience.workspace_id, id, case when not p_audience.double_optin then now() end
  from public.heraldo_subscribers where id = any (p_subscriber_ids) and workspace_id = p_audience.workspace_id
  on conflict do nothing;
  get diagnostics v_count = row_count;
  if p_audience.double_optin and v_count > 0 then
    perform app.heraldo_confirm_mailing(p_audience, true);
    perform public.wake_mail();
  end if;
  return v_count;
end $$;

-- The mailing that asks an audience's readers, at the pace of the mail server.
-- Its id is the database's: people choose that of an audience, and could choose that of somebody's mailing.
create or replace function app.heraldo_confirm_mailing(p_audience public.heraldo_audiences, p_has_more boolean) returns uuid
language plpgsql security definer set search_path = '' as $$
declare v_mailing uuid;
begin
  insert into app.heraldo_confirmations (audience_id) values (p_audience.id)
  on conflict (audience_id) do update set audience_id = excluded.audience_id returning mailing_id into v_mailing;
  insert into public.mailings (id, workspace_id, app, is_automatic, has_more, from_name, from_email, subject, html, footer)
  select v_mailing, p_audience.workspace_id, 'heraldo-confirm', true, p_has_more, w.from_name, w.from_email,
    'Please confirm your subscription',
    '<p>Hello,</p><p>you were added to “{{audience}}”. Please confirm that you want these emails:</p><p><a href="{{page_url}}">Yes, send them to me</a></p><p>If not, do nothing: this list won''t write to you.</p>',
    nullif(concat_ws(E'\n', app.heraldo_company(p_audience.workspace_id), nullif(s.company_address, '')), '')
  from public.heraldo_sender(p_audience.workspace_id) w left join public.heraldo_settings s on s.workspace_id = p_audience.workspace_id
  on conflict (id) do update set has_more = mailings.has_more or p_has_more, status = 'active',
    from_name = excluded.from_name, from_email = excluded.from_email, footer = excluded.footer;
  return v_mailing;
end $$;

-- The audience that a mailing asks to join.
create or replace function app.heraldo_asked_audience(p_mailing_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select audience_id from app.heraldo_confirmations where mailing_id = p_mailing_id
$$;

-- Asks the next of those who were added and haven't been asked yet. Whoever is taken out and added again isn't asked twice.
create or replace function app.heraldo_more_to_confirm(p_mailing_id uuid, p_most int) returns boolean
language plpgsql set search_path = '' as $$
declare
  v_audience constant uuid := app.heraldo_asked_audience(p_mailing_id);
  v_next constant uuid[] := array(
    select subscriber_id from public.heraldo_audience_subscribers
    where audience_id = v_audience and confirmed_at is null and asked_at is null order by subscriber_id limit p_most);
begin
  update public.heraldo_audience_subscribers set asked_at = now() where audience_id = v_audience and subscriber_id = any (v_next);
  insert into public.mail_letters (mailing_id, email, fields)
  select p_mailing_id, r.email, jsonb_build_object('audience', a.name)
  from public.heraldo_subscribers r join public.heraldo_audiences a on a.id = v_audience
  where r.id = any (v_next) and r.unsubscribed_at is null and not app.is_suppressed(r.workspace_id, r.email)
    and (select l.id from public.mail_letters l where l.mailing_id = p_mailing_id and lower(l.email) = lower(r.email) limit 1) is null;
  return cardinality(v_next) = p_most;
end $$;

-- Nothing else is to be learned from these letters.
create or replace function app.heraldo_confirm_told(p_events jsonb) returns void language sql set search_path = '' as $$ select $$;

-- A batch of an import, written together with its job's figures. Only the columns that the file has are changed.
create or replace function public.heraldo_import_rows(
  p_workspace_id uuid, p_job jsonb, p_columns text[], p_mode text, p_rows jsonb, p_job_id uuid default null, p_audience_id uuid default null
) returns table (job_id uuid, imported int, updated int) language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[];
  v_imported int;
  v_updated int;
  v_audience public.heraldo_audiences;
  v_is_quiet boolean;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can import readers.' using errcode = '42501';
  end if;
  if jsonb_array_length(p_rows) > 500 then raise exception 'These are too many rows at once.' using errcode = 'PT413'; end if;
  job_id := p_job_id;
  if job_id is null then
    insert into public.heraldo_import_jobs (workspace_id, name, source, file_name, file_size, audience_name, tag_imports, total_rows, created_by, starts_automations)
    select p_workspace_id, coalesce(name, file_name, 'Import'), coalesce(source, 'csv'), file_name, coalesce(file_size, 0),
      (select a.name from public.heraldo_audiences a where a.id = p_audience_id), coalesce(tag_imports, '{}'), coalesce(total_rows, 0), auth.uid(), coalesce(starts_automations, false)
    from jsonb_populate_record(null::public.heraldo_import_jobs, p_job) returning id into job_id;
  elsif not exists (select from public.heraldo_import_jobs where id = p_job_id and workspace_id = p_workspace_id and status = 'processing') then
    raise exception 'This import has ended.' using errcode = 'PT409';
  end if;
  -- Old customers in a file aren't welcomed as new ones, unless whoever brings them in says so.
  v_is_quiet := not (select starts_automations from public.heraldo_import_jobs where id = job_id);
  perform set_config('app.is_quiet', case when v_is_quiet then 'on' else '' end, true);

  -- Whoever left elsewhere gets no mail here either. Only the readers themselves take that back.
  insert into public.heraldo_suppressions (workspace_id, value, reason, source, created_at)
  select distinct on (2) p_workspace_id, lower(trim(email)), stopped_because,
    case when stopped_because in ('unsubscribed', 'complaint') then 'reader' else 'import' end, least(coalesce(stopped_at, now()), now())
  from jsonb_to_recordset(p_rows) as r (email text, stopped_because text, stopped_at timestamptz)
  where stopped_because in ('unsubscribed', 'complaint', 'hard_bounce', 'legal') and app.is_address(lower(trim(email)))
  on conflict (workspace_id, entry_type, value) do nothing;

  with row as (
    select distinct on (email) * from (
      select lower(trim(email)) as email, first_name, last_name, phone, tags, custom_fields, lifecycle_stage,
        least(subscribed_at, now()) as subscribed_at, case when stopped_at > now() then now() else stopped_at end as stopped_at, stopped_because, greatest(least(engagement_score, 100), 0) as engagement_score
      from jsonb_to_recordset(p_rows) as r (email text, first_name text, last_name text, phone text, tags text[], custom_fields jsonb,
        lifecycle_stage text, subscribed_at timestamptz, stopped_at timestamptz, stopped_because text, engagement_score numeric)) r
  ), changed as (
    update public.heraldo_subscribers s set
      first_name = case when 'first_name' = any (p_columns) and (p_mode = 'overwrite' or row.first_name <> '') then nullif(row.first_name, '') else s.first_name end,
      last_name = case when 'last_name' = any (p_columns) and (p_mode = 'overwrite' or row.last_name <> '') then nullif(row.last_name, '') else s.last_name end,
      phone = case when 'phone' = any (p_columns) and (p_mode = 'overwrite' or row.phone <> '') then nullif(row.phone, '') else s.phone end,
      tags = case when p_mode = 'overwrite' and 'tags' = any (p_columns) then coalesce(row.tags, '{}')
        else s.tags || array(select t from unnest(row.tags) t where t <> all (s.tags)) end,
      custom_fields = s.custom_fields || coalesce(row.custom_fields, '{}')
    from row where s.workspace_id = p_workspace_id and lower(s.email) = row.email and p_mode <> 'skip'
    returning s.id
  ), added as (
    insert into public.heraldo_subscribers (workspace_id, email, first_name, last_name, phone, tags, custom_fields, source,
      lifecycle_stage, engagement_score, subscribed_at, unsubscribed_at, bounce_type)
    select p_workspace_id, email, nullif(first_name, ''), nullif(last_name, ''), nullif(phone, ''), coalesce(tags, '{}'), coalesce(custom_fields, '{}'), 'import',
      coalesce(lifecycle_stage, 'new'), coalesce(engagement_score, 0), coalesce(subscribed_at, now()),
      case when stopped_because is distinct from 'hard_bounce' then stopped_at end, case when stopped_because = 'hard_bounce' then 'hard' end
    from row where not exists (select from public.heraldo_subscribers s where s.workspace_id = p_workspace_id and lower(s.email) = row.email)
    on conflict do nothing returning id
  )
  select (select count(*) from added), (select count(*) from changed), array(select id from added union all select id from changed)
  into v_imported, v_updated, v_ids;

  if p_audience_id is not null then
    select * into v_audience from public.heraldo_audiences where id = p_audience_id and workspace_id = p_workspace_id;
    -- Also those who were here before, which the way of the import doesn't change.
    perform app.heraldo_join(v_audience, array(
      select s.id from public.heraldo_subscribers s join jsonb_to_recordset(p_rows) as r (email text) on lower(s.email) = lower(trim(r.email))
      where s.workspace_id = p_workspace_id)) where v_audience.id is not null;
  end if;
  if v_is_quiet then
    perform app.heraldo_watch_readers(p_workspace_id, v_ids, false);
    perform set_config('app.is_quiet', '', true);
  end if;
  imported := v_imported + v_updated;
  updated := v_updated;
  update public.heraldo_import_jobs j set imported = j.imported + v_imported + v_updated, updated = j.updated + v_updated,
    duplicates = j.duplicates + jsonb_array_length(p_rows) - v_imported - v_updated where id = job_id;
  return next;
end $$;
select app.offer('public.heraldo_import_rows(uuid,jsonb,text[],text,jsonb,uuid,uuid)', 'authenticated');

create or replace function public.heraldo_end_import(p_job_id uuid, p_skipped int, p_errors int, p_error_log jsonb default '[]') returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.heraldo_import_jobs set skipped = p_skipped, errors = p_errors, error_log = app.list(p_error_log),
    status = case when p_errors > 0 then 'completed_with_errors' else 'completed' end
  where id = p_job_id and workspace_id = any (app.my_workspaces('editor')) and status = 'processing';
end $$;
select app.offer('public.heraldo_end_import(uuid,int,int,jsonb)', 'authenticated');

-- ---------------------------------------------------------------- segments

-- Each condition is asked of each reader, while everybody else waits.
create or replace function app.heraldo_short(p_conditions jsonb) returns jsonb language plpgsql immutable set search_path = '' as $$
begin
  if length(p_conditions::text) > 20000 then raise exception 'These are too many conditions.' using errcode = 'PT413'; end if;
  return p_conditions;
end $$;

-- How many readers meet the conditions, before a segment is saved as well.
create or replace function public.heraldo_count_segment(p_workspace_id uuid, p_conditions jsonb) returns int
language plpgsql stable security definer set search_path = '' as $$
declare v_count int;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
    app.filter_sql('public.heraldo_subscribers', app.heraldo_short(p_conditions))) into v_count using p_workspace_id;
  return v_count;
end $$;
select app.offer('public.heraldo_count_segment(uuid,jsonb)', 'authenticated');

create or replace function public.heraldo_refresh_segment(p_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_count int;
begin
  select * into v_segment from public.heraldo_segments where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  v_count := public.heraldo_count_segment(v_segment.workspace_id, v_segment.conditions);
  update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = p_id;
  return v_count;
end $$;
select app.offer('public.heraldo_refresh_segment(uuid)', 'authenticated');

-- A page of readers, searched and narrowed in the database: fifty thousand are too many for a window.
create or replace function public.heraldo_find_readers(
  p_workspace_id uuid, p_search text default '', p_audience_id uuid default null, p_conditions jsonb default null, p_from int default 0, p_most int default 100
) returns table (reader jsonb, total int) language plpgsql stable security definer set search_path = '' as $$
declare
  v_where text := app.filter_sql('public.heraldo_subscribers', coalesce(app.heraldo_short(p_conditions), '{}'));
  v_total int;
begin
  if p_workspace_id <> all (app.my_workspaces()) then raise exception 'You''re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_search) <> '' then
    v_where := v_where || format(' and strpos(lower(concat_ws('' '', r.email, r.first_name, r.last_name, array_to_string(r.tags, '' ''))), %L) > 0', lower(trim(p_search)));
  end if;
  if p_audience_id is not null then
    v_where := v_where || format(' and exists (select from public.heraldo_audience_subscribers a where a.audience_id = %L and a.subscriber_id = r.id)', p_audience_id);
  end if;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and %s', v_where) into v_total using p_workspace_id;
  return query execute format('select to_jsonb(r), $2 from public.heraldo_subscribers r where r.workspace_id = $1 and %s
    order by r.created_at desc, r.id offset $3 limit $4', v_where) using p_workspace_id, v_total, p_from, least(p_most, 500);
end $$;
select app.offer('public.heraldo_find_readers(uuid,text,uuid,jsonb,int,int)', 'authenticated');

-- ---------------------------------------------------------------- each day

-- Applies a rule to a few hundred of the readers who meet it now, each again only after its days of rest. Gives how many
-- it were, and is called again until there are none.
create or replace function public.heraldo_run_rule(p_rule_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_rule public.heraldo_engagement_rules;
  v_filter jsonb;
  v_ids uuid[];
begin
  select * into v_rule from public.heraldo_engagement_rules where id = p_rule_id and is_active;
  v_filter := jsonb_build_object('logic', 'and', 'conditions', jsonb_build_array(
    jsonb_build_object('field', v_rule.trigger_field, 'operator', v_rule.operator, 'value', v_rule.threshold)));
  -- One that is unfinished would act on everyone.
  if v_rule.id is null or app.filter_gap('public.heraldo_subscribers', v_filter) is not null then return 0; end if;
  execute format('select array(select r.id from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s
    and not exists (select from app.heraldo_rule_acts a where a.rule_id = $2 and a.subscriber_id = r.id
      and a.acted_at > now() - greatest($3 * interval ''1 day'', interval ''12 hours'')) limit 300)',
    app.filter_sql('public.heraldo_subscribers', v_filter)) into v_ids using v_rule.workspace_id, v_rule.id, least(v_rule.cooldown_days, 36500);
  update public.heraldo_subscribers set
    tags = case v_rule.action_type when 'add_tag' then array_remove(tags, v_rule.action_value) || v_rule.action_value
      when 'remove_tag' then array_remove(tags, v_rule.action_value) else tags end,
    lifecycle_stage = case v_rule.action_type when 'set_stage' then v_rule.action_value else lifecycle_stage end
  where id = any (v_ids);
  insert into app.heraldo_rule_acts (rule_id, subscriber_id) select v_rule.id, unnest(v_ids)
  on conflict (rule_id, subscriber_id) do update set acted_at = now();
  update public.heraldo_engagement_rules set last_run_at = now() where id = v_rule.id;
  return coalesce(array_length(v_ids, 1), 0);
end $$;
select app.offer('public.heraldo_run_rule(uuid)', 'service_role');

create or replace function public.heraldo_recount_segment(p_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_segment public.heraldo_segments;
  v_count int;
begin
  select * into v_segment from public.heraldo_segments where id = p_id;
  execute format('select count(*) from public.heraldo_subscribers r where r.workspace_id = $1 and r.unsubscribed_at is null and %s',
    app.filter_sql('public.heraldo_subscribers', v_segment.conditions)) into v_count using v_segment.workspace_id;
  update public.heraldo_segments set match_count = v_count, last_refreshed_at = now() where id = p_id;
end $$;
select app.offer('public.heraldo_recount_segment(uuid)', 'service_role');

-- How large the list was at the end of each day, and who came and left on it. Days that nobody wrote down yet, today among
-- them, are counted back from the readers that there are.
create or replace function public.heraldo_list_days(p_workspace_id uuid, p_days int default 30)
returns table (date date, total_subscribers int, new_subscribers int, unsubscribes int) language sql stable set search_path = '' as $$
  with day as materialized (
    select zone, today, greatest(today - p_days, since) as first
    from app.workspace_zone(p_workspace_id) zone, lateral (select (now() at time zone zone)::date as today, coalesce(
      (select max(date) + 1 from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id),
      (select (min(created_at) at time zone zone)::date from public.heraldo_subscribers where workspace_id = p_workspace_id)) as since) d
    where since is not null
  ), moved as materialized (
    select (created_at at time zone zone)::date as date, count(*) as joined, 0 as gone
    from public.heraldo_subscribers, day where workspace_id = p_workspace_id and created_at >= first::timestamp at time zone zone group by 1
    union all
    -- Under no date stands who is still there.
    select case when unsubscribed_at is not null then greatest((unsubscribed_at at time zone zone)::date, first - 1) end, 0, count(*)
    from public.heraldo_subscribers, day where workspace_id = p_workspace_id group by 1
  ), counted as (
    select d::date as date, coalesce(sum(joined), 0) as joined, coalesce(sum(gone), 0) as gone
    from day, generate_series(first, today, interval '1 day') d left join moved on moved.date = d::date group by 1
  )
  select date, total_subscribers, new_subscribers, unsubscribes
  from public.heraldo_subscriber_daily_stats, day where workspace_id = p_workspace_id and date >= today - p_days
  union all
  select date, ((select coalesce(sum(gone), 0) from moved where moved.date is null)
    - coalesce(sum(joined - gone) over (order by date desc rows between unbounded preceding and 1 preceding), 0))::int, joined::int, gone::int
  from counted order by 1
$$;
select app.offer('public.heraldo_list_days(uuid,integer)', 'authenticated');

-- What is left to do once a day without an open window, after the rules and segments: the figures of the days that are
-- over, also where this machine was off for some, what there is to tell, and clearing up.
create or replace function public.heraldo_daily(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_known_until constant date := (select max(date) from public.heraldo_subscriber_daily_stats where workspace_id = p_workspace_id);
begin
  -- How keenly a list reads is known of the day that has just ended alone.
  insert into public.heraldo_subscriber_daily_stats (workspace_id, date, total_subscribers, new_subscribers, unsubscribes, engagement_score)
  select p_workspace_id, d.*, case when date = today - 1 then (
    select (figures #>> '{grades,average}')::numeric from public.heraldo_audience_figures where workspace_id = p_workspace_id) end
  from public.heraldo_list_days(p_workspace_id, 90) d, lateral (select (now() at time zone app.workspace_zone(p_workspace_id))::date as today) t
  where date < today on conflict (workspace_id, date) do nothing;
  perform app.heraldo_report(p_workspace_id, v_known_until);
  -- Whoever never confirmed isn't waited for any longer.
  update public.heraldo_automation_contacts set status = 'exited'
  where workspace_id = p_workspace_id and status = 'waiting' and due_at is null and entered_at < now() - interval '30 days';
  delete from app.heraldo_message_fields where created_at < now() - interval '7 days';
end $$;
select app.offer('public.heraldo_daily(uuid)', 'service_role');

-- Plans the next day of a workspace that has readers, soon after midnight there.
create or replace function app.heraldo_plan(p_workspace_id uuid) returns boolean language sql set search_path = '' as $$
  select public.schedule_work('heraldo-daily', jsonb_build_object('workspace_id', p_workspace_id),
    date_trunc('day', now(), zone) + interval '1 day 10 minutes', p_workspace_id || ' ' || (now() at time zone zone)::date)
  from app.workspace_zone(p_workspace_id) zone
  where exists (select from public.heraldo_subscribers where workspace_id = p_workspace_id)
$$;

create or replace function app.heraldo_plan_day() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform app.heraldo_plan(workspace_id) from (select distinct workspace_id from added) w;
  return null;
end $$;

-- ---------------------------------------------------------------- further fields

-- Where a field is used: everything there holds its name.
create or replace function app.heraldo_field_uses(p_field public.heraldo_custom_fields) returns text
language sql stable security definer set search_path = '' as $$
  with place as (
    select 1 as n, format('the email “%s”', name) as text from public.heraldo_campaigns
    where workspace_id = p_field.workspace_id and status not in ('sent', 'archived')
      and concat_ws(' ', subject, preheader, content, ab_config) ~ format('\{\{\s*%s\s*\}\}', p_field.name)
    union all
    select 2, format('the form “%s”', name) from public.heraldo_forms where workspace_id = p_field.workspace_id and fields::jsonb ? p_field.name
    union all
    select 3, format('the segment “%s”', name) from public.heraldo_segments
    where workspace_id = p_field.workspace_id and strpos(conditions::text, format('"custom_fields.%s"', p_field.name)) > 0
    union all
    select 4, format('the rule “%s”', name) from public.heraldo_dynamic_content_rules
    where workspace_id = p_field.workspace_id and condition_field = 'custom_fields.' || p_field.name
    union all
    select 5, format('%s readers', count(*)) from public.heraldo_subscribers
    where workspace_id = p_field.workspace_id and custom_fields ? p_field.name having count(*) > 0
  )
  select case when count(*) > 3 then format('%s and %s more places', string_agg(text, ', ') filter (where row <= 3), count(*) - 3) else string_agg(text, ', ') end
  from (select text, row_number() over (order by n, text) as row from place) p
$$;

-- Readers, emails, forms and segments know a field by its name: that stays, and the field with it for as long as any do.
create or replace function app.heraldo_guard_field() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_uses text;
begin
  if tg_op = 'UPDATE' then
    raise exception 'A field keeps its name in emails: readers and segments hold it. Change its label instead.' using errcode = 'PT409';
  end if;
  v_uses := app.heraldo_field_uses(old);
  if v_uses is not null then
    raise exception '“%” is still used by %.', old.label, v_uses using errcode = 'PT409';
  end if;
  return old;
end $$;

-- Corrects what is known of a reader, beside what a colleague or a program writes there at the same time. Null takes away.
create or replace function public.heraldo_know_reader(p_id uuid, p_known jsonb) returns void language plpgsql set search_path = '' as $$
begin
  update public.heraldo_subscribers set custom_fields = jsonb_strip_nulls(custom_fields || p_known) where id = p_id;
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
end $$;
select app.offer('public.heraldo_know_reader(uuid,jsonb)', 'authenticated');

-- Takes away what readers have in a field, a few hundred at a time, so that nobody else waits. Gives how many there were,
-- and is called again until there are none. Nobody is written to because they have nothing there now.
create or replace function public.heraldo_empty_field(p_id uuid) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_field public.heraldo_custom_fields;
  v_ids uuid[];
begin
  select * into v_field from public.heraldo_custom_fields where id = p_id and workspace_id = any (app.my_workspaces('editor'));
  if not found then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  v_ids := array(select id from public.heraldo_subscribers where workspace_id = v_field.workspace_id and custom_fields ? v_field.name limit 500);
  perform app.heraldo_watch_readers(v_field.workspace_id, v_ids, true);
  update public.heraldo_subscribers set custom_fields = custom_fields - v_field.name where id = any (v_ids);
  perform app.heraldo_watch_readers(v_field.workspace_id, v_ids, false);
  return cardinality(v_ids);
end $$;
select app.offer('public.heraldo_empty_field(uuid)', 'authenticated');

-- ---------------------------------------------------------------- the reader's own page

-- What a reader sees after the link in a letter.
create or replace function public.heraldo_reader_page(p_letter_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('email', l.email, 'company', coalesce(nullif(s.company_name, ''), w.name), 'sections', s.preference_sections,
    'asks_to_confirm', exists (select from public.heraldo_audience_subscribers a where a.audience_id = app.heraldo_asked_audience(m.id) and a.subscriber_id = r.id and a.confirmed_at is null),
    'has_left', app.is_suppressed(m.workspace_id, l.email) or r.unsubscribed_at is not null,
    'preferences', (select to_jsonb(p) - 'workspace_id' - 'subscriber_id' from public.heraldo_subscriber_preferences p where p.subscriber_id = r.id))
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id join public.workspaces w on w.id = m.workspace_id
    left join public.heraldo_settings s on s.workspace_id = m.workspace_id
    left join public.heraldo_subscribers r on r.workspace_id = m.workspace_id and lower(r.email) = lower(l.email)
  where l.id = p_letter_id limit 1
$$;
select app.offer('public.heraldo_reader_page(uuid)', 'service_role');

-- A reader's own choices; "back" lifts that they left, which nobody else can.
create or replace function public.heraldo_save_choices(p_letter_id uuid, p_choices jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace uuid;
  v_email text;
  v_reader uuid;
begin
  select m.workspace_id, lower(l.email) into v_workspace, v_email
  from public.mail_letters l join public.mailings m on m.id = l.mailing_id where l.id = p_letter_id;
  select id into v_reader from public.heraldo_subscribers where workspace_id = v_workspace and lower(email) = v_email limit 1;
  -- Both come from the owner of the address alone.
  if (p_choices ->> 'back')::boolean or (p_choices ->> 'confirm')::boolean then
    delete from public.heraldo_suppressions where workspace_id = v_workspace and entry_type = 'email' and value = v_email and source = 'reader';
    update public.heraldo_subscribers set unsubscribed_at = null, lifecycle_stage = 'reactivated' where id = v_reader and unsubscribed_at is not null;
  end if;
  if (p_choices ->> 'confirm')::boolean then
    delete from app.heraldo_unconfirmed where subscriber_id = v_reader;
    update public.heraldo_audience_subscribers set confirmed_at = now()
    where subscriber_id = v_reader and confirmed_at is null
      and audience_id = (select app.heraldo_asked_audience(mailing_id) from public.mail_letters where id = p_letter_id);
  end if;
  if p_choices ? 'frequency' or p_choices ? 'categories' or p_choices ? 'email_enabled' then
    insert into public.heraldo_subscriber_preferences as p (subscriber_id, workspace_id, email_enabled, sms_enabled, push_enabled, frequency, categories)
    select v_reader, v_workspace, coalesce((p_choices ->> 'email_enabled')::boolean, true), coalesce((p_choices ->> 'sms_enabled')::boolean, true),
      coalesce((p_choices ->> 'push_enabled')::boolean, true), p_choices ->> 'frequency',
      case when jsonb_typeof(p_choices -> 'categories') = 'array' then array(select jsonb_array_elements_text(p_choices -> 'categories')) end
    where v_reader is not null
    on conflict (subscriber_id) do update set email_enabled = excluded.email_enabled, sms_enabled = excluded.sms_enabled,
      push_enabled = excluded.push_enabled, frequency = excluded.frequency, categories = excluded.categories, updated_at = now();
  end if;
end $$;
select app.offer('public.heraldo_save_choices(uuid,jsonb)', 'service_role');

-- ---------------------------------------------------------------- tags

create or replace function public.heraldo_tags(p_workspace_id uuid) returns table (name text, subscriber_count int)
language sql stable set search_path = '' as $$
  select tag, count(*)::int from public.heraldo_subscribers, unnest(tags) tag
  where workspace_id = p_workspace_id group by tag order by 2 desc, 1 limit 1000
$$;
select app.offer('public.heraldo_tags(uuid)', 'authenticated');

-- Renames a tag, joins it with another that exists, or takes it away when the new name is null. A few hundred readers at
-- a time, so that nobody else waits; gives how many were changed, and is called again until there are none. Everybody has
-- the new name before anything asks for it, and keeps the old one until nothing does: a newsletter that goes out meanwhile
-- reaches whom it is meant for.
create or replace function public.heraldo_change_tag(p_workspace_id uuid, p_from text, p_to text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_to constant text := nullif(trim(p_to), '');
  v_ids uuid[];
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only editors of this workspace can do that.' using errcode = '42501';
  end if;
  if v_to = p_from then return 0; end if;
  -- A tag by another name is no new one, and whoever loses it with all others did nothing.
  perform set_config('app.is_quiet', 'on', true);
  v_ids := array(select id from public.heraldo_subscribers
    where workspace_id = p_workspace_id and tags @> array[p_from] and v_to <> all (tags) limit 300);
  if v_to is not null and v_ids = '{}' then perform app.heraldo_follow_tag(p_workspace_id, p_from, v_to); end if;
  if v_ids = '{}' then
    v_ids := array(select id from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_from] limit 300);
  end if;
  perform app.heraldo_watch_readers(p_workspace_id, v_ids, true);
  update public.heraldo_subscribers set
    tags = case when v_to <> all (tags) then array_replace(tags, p_from, v_to) || p_from else array_remove(tags, p_from) end
  where id = any (v_ids);
  perform app.heraldo_watch_readers(p_workspace_id, v_ids, false);
  return cardinality(v_ids);
end $$;
select app.offer('public.heraldo_change_tag(uuid,text,text)', 'authenticated');

-- Whatever waits for, asks for or gives a tag goes on with its new name. What was approved stays approved, unless the tag was
-- joined with one that others have, too.
create or replace function app.heraldo_follow_tag(p_workspace_id uuid, p_from text, p_to text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_means_same constant boolean := not exists (
    select from public.heraldo_subscribers where workspace_id = p_workspace_id and tags @> array[p_to] and p_from <> all (tags));
  v_approved constant uuid[] := array(
    select a.id from public.heraldo_approvals a join public.heraldo_campaigns c on c.id = a.campaign_id
    where v_means_same and a.workspace_id = p_workspace_id and a.approved_digest = app.heraldo_reviewed_digest(c));
  v_asked constant uuid[] := array(
    select a.id from public.heraldo_approvals a join public.heraldo_campaigns c on c.id = a.campaign_id
    where v_means_same and a.workspace_id = p_workspace_id and a.status in ('pending', 'in_review') and a.asked_digest = app.heraldo_reviewed_digest(c));
begin
  update public.heraldo_segments set conditions = app.heraldo_renamed(conditions, p_from, p_to)
  where workspace_id = p_workspace_id and conditions <> app.heraldo_renamed(conditions, p_from, p_to);
  update public.heraldo_dynamic_content_rules set condition_value = p_to
  where workspace_id = p_workspace_id and condition_field = 'tags' and lower(trim(condition_value)) = lower(p_from);
  update public.heraldo_engagement_rules set threshold = p_to
  where workspace_id = p_workspace_id and trigger_field = 'tags' and lower(trim(threshold)) = lower(p_from);
  update public.heraldo_engagement_rules set action_value = p_to
  where workspace_id = p_workspace_id and action_type in ('add_tag', 'remove_tag') and action_value = p_from;
  update public.heraldo_automations set trigger_config = app.heraldo_renamed_trigger(trigger_config, p_from, p_to), nodes = app.heraldo_renamed_steps(nodes, p_from, p_to)
  where workspace_id = p_workspace_id and strpos(trigger_config::text || nodes::text, trim('"' from to_jsonb(p_from)::text)) > 0;
  update public.heraldo_automation_templates set trigger_config = app.heraldo_renamed_trigger(trigger_config, p_from, p_to), steps = app.heraldo_renamed_steps(steps, p_from, p_to)
  where workspace_id = p_workspace_id and strpos(trigger_config::text || steps::text, trim('"' from to_jsonb(p_from)::text)) > 0;
  update public.heraldo_approvals a set
    approved_digest = case when a.id = any (v_approved) then app.heraldo_reviewed_digest(c) else approved_digest end,
    asked_digest = case when a.id = any (v_asked) then app.heraldo_reviewed_digest(c) else asked_digest end
  from public.heraldo_campaigns c where c.id = a.campaign_id and a.id = any (v_approved || v_asked);
end $$;

-- What lets readers into an automation, and its steps, with another name for a tag.
create or replace function app.heraldo_renamed_trigger(p_config jsonb, p_from text, p_to text) returns jsonb language sql immutable set search_path = '' as $$
  select p_config || coalesce(jsonb_object_agg(key, p_to), '{}') from jsonb_each_text(p_config) where key in ('tag', 'exit_tag') and trim(value) = p_from
$$;

create or replace function app.heraldo_renamed_steps(p_steps jsonb, p_from text, p_to text) returns jsonb language sql immutable set search_path = '' as $$
  select coalesce(jsonb_agg(case when coalesce(asked ->> 'test', n ->> 'kind') in ('tag', 'add_tag', 'remove_tag') and trim(asked ->> 'value') = p_from
    then n || jsonb_build_object(case when n ? 'config' then 'config' else 'data' end, asked || jsonb_build_object('value', p_to)) else n end order by place), '[]')
  from jsonb_array_elements(p_steps) with ordinality s (n, place), app.heraldo_asked(n) asked
$$;

-- A segment's conditions with another name for a tag. They ask without regard to capitals.
create or replace function app.heraldo_renamed(p_filter jsonb, p_from text, p_to text) returns jsonb language plpgsql immutable set search_path = '' as $$
begin
  if p_filter ? 'groups' then
    return p_filter || jsonb_build_object('groups', (
      select coalesce(jsonb_agg(app.heraldo_renamed(g, p_from, p_to) order by place), '[]') from jsonb_array_elements(app.list(p_filter -> 'groups')) with ordinality t (g, place)));
  end if;
  return p_filter || jsonb_build_object('conditions', (
    select coalesce(jsonb_agg(case when c ->> 'field' = 'tags' and lower(trim(app.json_words(c -> 'value'))) = lower(p_from)
      then c || jsonb_build_object('value', p_to) else c end order by place), '[]')
    from jsonb_array_elements(app.list(p_filter -> 'conditions')) with ordinality t (c, place)));
end $$;
