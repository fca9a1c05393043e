-- How pressing a ticket was when it was opened again: a rule may change that at once.
alter table app.assistra_solutions add column priority text;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.assistra_report(p_workspace_id uuid, p_from timestamptz, p_to timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.assistra_require(p_workspace_id, 'viewer');
  return (
    with ticket as materialized (
      select coalesce(s.priority, t.priority) as priority, t.channel, t.created_at, s.solved_at, t.satisfaction_rating,
        extract(epoch from s.took) / 3600 as hours,
        -- Whoever is answered once all is solved has waited for nothing.
        case when t.first_response_at <= coalesce((select min(solved_at) from app.assistra_solutions where ticket_id = t.id), 'infinity')
          then extract(epoch from t.first_response_at - t.created_at) / 3600 end as first_hours,
        coalesce(least(t.first_response_missed_at, t.resolution_missed_at) <= coalesce(s.solved_at, 'infinity'), false)::int as missed,
        case when s.solved_at is null then t.assignee_id else s.assignee_id end as assignee_id
      from public.assistra_tickets t
      left join lateral (
        select * from app.assistra_solutions where ticket_id = t.id and coalesce(reopened_at >= p_to, true) order by solved_at limit 1) s on true
      where t.workspace_id = p_workspace_id and t.created_at >= p_from and t.created_at < p_to
    ), agent as (
      select assignee_id, count(*) as tickets, count(solved_at) as resolved, round(avg(hours), 1) as hours,
        round(avg(satisfaction_rating), 1) as satisfaction, sum(missed) as missed
      from ticket group by 1
    )
    select jsonb_build_object(
      'total', count(*), 'resolved', count(solved_at), 'breaches', coalesce(sum(missed), 0),
      'avgFirstResponseHours', round(avg(first_hours), 1), 'avgResolutionHours', round(avg(hours), 1),
      'avgSatisfaction', round(avg(satisfaction_rating), 1),
      'waiting', (select count(*) from public.assistra_tickets
        where workspace_id = p_workspace_id and waiting_since is not null and status <> 'closed'),
      'agents', (select coalesce(jsonb_agg(jsonb_build_object(
        'assignee_id', coalesce(assignee_id::text, 'unassigned'), 'name', case when assignee_id is not null then app.person_label(assignee_id) end, 'ticketCount', tickets, 'resolvedCount', resolved,
        'avgResolutionHours', hours, 'avgSatisfaction', satisfaction, 'slaBreachCount', missed) order by tickets desc, assignee_id), '[]') from agent),
      'days', (select coalesce(jsonb_agg(jsonb_build_object('day', day, 'created', n) order by day), '[]')
        from (select (created_at at time zone p_zone)::date as day, count(*) as n from ticket group by 1) d),
      'priorities', (select coalesce(jsonb_object_agg(priority, n), '{}') from (select priority, count(*) as n from ticket group by 1) p),
      'channels', (select coalesce(jsonb_object_agg(channel, n), '{}') from (select channel, count(*) as n from ticket group by 1) c))
    from ticket);
end $$;

select app.offer('public.assistra_report(uuid,timestamp with time zone,timestamp with time zone,text)', 'authenticated');

create or replace function app.assistra_note_solution(p_ticket public.assistra_tickets, p_is_solved boolean) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if not p_is_solved then
    update app.assistra_solutions set reopened_at = now(), priority = p_ticket.priority where ticket_id = p_ticket.id and reopened_at is null;
    return;
  end if;
  insert into app.assistra_solutions (ticket_id, solved_at, assignee_id, took)
  select p_ticket.id, now(), p_ticket.assignee_id, now() - p_ticket.created_at - coalesce(sum(reopened_at - solved_at), interval '0')
  from app.assistra_solutions where ticket_id = p_ticket.id
  on conflict (ticket_id, solved_at) do update set reopened_at = null, assignee_id = excluded.assignee_id;
end $$;

create or replace function app.heraldo_watch_readers(p_workspace_id uuid, p_ids uuid[], p_starts boolean) returns void
language sql security definer set search_path = '' as $$
  select app.heraldo_watch(a, p_starts, p_ids) from public.heraldo_automations a
  where a.workspace_id = p_workspace_id and a.status = 'active' and p_ids <> '{}'
$$;

create or replace function app.heraldo_written_fields(p_reader public.heraldo_subscribers) returns jsonb
language sql stable set search_path = '' as $$
  select coalesce(jsonb_object_agg(f.name, case f.field_type
    when 'date' then to_char(app.read_moment(value) at time zone 'UTC', case w.notation ->> 'date_format'
      when 'd MMM yyyy' then 'FMDD Mon YYYY' when 'MMM d, yyyy' then 'Mon FMDD, YYYY'
      else replace(upper(coalesce(w.notation ->> 'date_format', 'MM/dd/yyyy')), 'MMM', 'Mon') end)
    when 'number' then case when w.notation ->> 'number_format' like '%,56' then replace(value, '.', ',') else value end end), '{}')
  from public.heraldo_custom_fields f join public.workspaces w on w.id = f.workspace_id, lateral (select p_reader.custom_fields ->> f.name as value) v
  where f.workspace_id = p_reader.workspace_id and (
    f.field_type = 'date' and value ~ '^\d{4}-\d\d-\d\d$' and app.read_moment(value) is not null
    or f.field_type = 'number' and jsonb_typeof(p_reader.custom_fields -> f.name) = 'number')
$$;

create or replace function app.heraldo_fields(p_reader public.heraldo_subscribers, p_rules jsonb) returns jsonb
language plpgsql stable set search_path = '' as $$
declare
  -- "company" is who writes, unless the workspace keeps its readers' companies under that name.
  v_fields jsonb := coalesce((
      select jsonb_build_object('company', app.heraldo_company(workspace_id)) from public.heraldo_settings s where workspace_id = p_reader.workspace_id
        and not exists (select from public.heraldo_custom_fields where workspace_id = s.workspace_id and name = 'company')
    ), '{}') || p_reader.custom_fields || app.heraldo_written_fields(p_reader) || jsonb_strip_nulls(jsonb_build_object('email', p_reader.email,
    'first_name', p_reader.first_name, 'last_name', p_reader.last_name, 'phone', p_reader.phone));
  v_rule public.heraldo_dynamic_content_rules;
  v_holds boolean;
begin
  for v_rule in select * from jsonb_populate_recordset(null::public.heraldo_dynamic_content_rules, p_rules) loop
    execute format('select %s from (select ($1).*) r', app.condition_sql('public.heraldo_subscribers', jsonb_build_object(
      'field', v_rule.condition_field, 'operator', v_rule.condition_operator, 'value', v_rule.condition_value)))
      into v_holds using p_reader;
    v_fields := v_fields || jsonb_build_object('rule ' || v_rule.id,
      case when v_holds and v_rule.is_active then v_rule.match_content ->> 'text' else v_rule.default_content ->> 'text' end);
  end loop;
  return v_fields;
end $$;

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
set check_function_bodies = on;
-- End of the functions.
