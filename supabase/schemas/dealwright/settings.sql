-- Lists in settings change entry by entry, so that two people don't erase each other's. An entry is known by what it
-- said when somebody opened it: none for a new one, no new one to remove it. "place" tells equal texts apart.
create or replace function public.dealwright_change_entry(
  p_workspace_id uuid, p_key text, p_former jsonb default null, p_entry jsonb default null, p_place int default null
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_usual constant jsonb := app.setting_defaults() #> array['dealwright', p_key];
  v_list jsonb;
  v_at int;
begin
  perform app.dealwright_require(p_workspace_id, 'editor');
  if jsonb_typeof(v_usual) is distinct from 'array' then
    raise exception 'There is no such list.' using errcode = 'PT422';
  elsif p_entry is null and p_former is null then
    raise exception 'There is nothing to add.' using errcode = 'PT422';
  end if;
  insert into public.dealwright_settings (workspace_id, key, value) values (p_workspace_id, p_key, v_usual)
  on conflict (workspace_id, key) do nothing;
  select app.list(value) into v_list from public.dealwright_settings where workspace_id = p_workspace_id and key = p_key for update;

  if p_former is null then
    -- Sent again, an entry is there already.
    if p_entry ? 'id' and exists (select from jsonb_array_elements(v_list) e where e -> 'id' = p_entry -> 'id') then return v_list; end if;
    v_list := v_list || jsonb_build_array(p_entry);
  else
    select n - 1 into v_at from jsonb_array_elements(v_list) with ordinality e (entry, n)
    where case jsonb_typeof(entry) when 'object' then entry - 'written_by' else entry end
      = case jsonb_typeof(p_former) when 'object' then p_former - 'written_by' else p_former end
    order by n - 1 is distinct from p_place, n limit 1;
    if v_at is null then
      raise exception 'Somebody else changed this meanwhile. Look at it again.' using errcode = 'PT409';
    end if;
    v_list := case when p_entry is null then v_list - v_at else jsonb_set(v_list, array[v_at::text], p_entry) end;
  end if;
  if length(v_list::text) > 2000000 then raise exception 'This list is too long.' using errcode = 'PT422'; end if;
  if p_key = 'automations' then
    v_list := app.dealwright_signed_rules(v_list, (select value from public.dealwright_settings where workspace_id = p_workspace_id and key = p_key));
  end if;
  update public.dealwright_settings set value = v_list where workspace_id = p_workspace_id and key = p_key;
  return v_list;
end $$;
select app.offer('public.dealwright_change_entry(uuid,text,jsonb,jsonb,integer)', 'authenticated');

-- A zone that only one side knows would break every date on the other.
create or replace function app.check_timezone() returns trigger language plpgsql set search_path = '' as $$
begin
  if new.timezone <> 'UTC' and not exists (select from pg_catalog.pg_timezone_names where name = new.timezone) then
    -- A new workspace begins in its founder's, which nobody chose.
    if tg_op = 'UPDATE' then raise exception 'This time zone isn’t known.' using errcode = 'PT422'; end if;
    new.timezone := 'UTC';
  end if;
  return new;
end $$;

-- ---------------------------------------------------------------- who did what

create or replace function app.dealwright_note(
  p_workspace_id uuid, p_action text, p_type text, p_id text, p_title text, p_details jsonb default '{}'
) returns void language sql security definer set search_path = '' as $$
  insert into public.dealwright_audit_log (workspace_id, user_id, action, entity_type, entity_id, entity_title, details)
  -- A workspace that is being deleted takes its records along.
  select id, (select u.id from auth.users u where u.id = auth.uid()), p_action, p_type, p_id, left(p_title, 500), p_details
  from public.workspaces where id = p_workspace_id
$$;

-- One line for what somebody did, however many deals or contacts it touched. What a decided deal was worth, and
-- whose it was, counts in everybody's figures: a later change of it is noted, too.
create or replace function app.dealwright_note_records() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  execute format($q$
    select app.dealwright_note(workspace_id, action, %1$L, case count(*) when 1 then min(id::text) end, case count(*) when 1 then min(title) end,
      case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
    from (select n.workspace_id, n.id, n.%2$I as title, case
        when n.merged_into is not null and o.merged_into is null then 'merged'
        when n.deleted_at is not null and o.deleted_at is null then 'deleted'
        when n.deleted_at is null and o.deleted_at is not null then 'restored' %3$s end as action
      from after n join before o using (id)) changed
    where action is not null group by workspace_id, action$q$, tg_argv[0], tg_argv[1],
    case tg_argv[0] when 'deal' then 'when n.outcome <> o.outcome then case n.outcome when ''open'' then ''reopened'' else n.outcome end
        when n.outcome <> ''open'' and (n.value, n.currency, n.owner_id, n.closed_at) is distinct from (o.value, o.currency, o.owner_id, o.closed_at)
          then ''changed''' else '' end);
  return null;
end $$;

-- A deal that comes won or lost counts in everybody's figures at once.
create or replace function app.dealwright_note_closed() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if app.is_quiet() then return null; end if;
  perform app.dealwright_note(workspace_id, 'added', 'closed deal', case count(*) when 1 then min(id::text) end,
    case count(*) when 1 then min(title) end, case when count(*) > 1 then jsonb_build_object('count', count(*)) else '{}' end)
  from added where outcome <> 'open' group by workspace_id;
  return null;
end $$;

create or replace function app.dealwright_note_row() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_row constant jsonb := to_jsonb(case when tg_op = 'DELETE' then old else new end);
begin
  perform app.dealwright_note((v_row ->> 'workspace_id')::uuid, case tg_op when 'INSERT' then 'added' when 'UPDATE' then 'changed' else 'removed' end,
    tg_argv[0], v_row ->> 'id', coalesce(v_row ->> 'name', v_row ->> 'key',
      format('%s %s for 1 %s', v_row ->> 'rate', v_row ->> 'to_currency', v_row ->> 'from_currency')));
  return null;
end $$;

create or replace function app.dealwright_note_member() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_member constant public.workspace_members := case when tg_op = 'DELETE' then old else new end;
begin
  if exists (select from public.dealwright_pipelines where workspace_id = v_member.workspace_id) then
    perform app.dealwright_note(v_member.workspace_id, case tg_op when 'DELETE' then 'removed' else 'changed' end, 'member', v_member.user_id::text,
      (select coalesce(nullif(display_name, ''), email) from public.profiles where user_id = v_member.user_id),
      case tg_op when 'UPDATE' then jsonb_build_object('from', old.role, 'to', new.role) else '{}' end);
  end if;
  return null;
end $$;

-- What only the page knows of: files that left or came in. Everything else is noted by the database.
create or replace function public.dealwright_log_action(
  p_workspace_id uuid, p_action text, p_entity_type text, p_entity_title text default null, p_details jsonb default '{}'
) returns void language plpgsql security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, case p_action when 'imported' then 'editor' else 'viewer' end);
  if p_action not in ('exported', 'imported') or pg_column_size(p_details) > 2000 then
    raise exception 'This is noted by itself.' using errcode = '42501';
  end if;
  perform app.dealwright_note(p_workspace_id, p_action, left(p_entity_type, 50), null, p_entity_title, p_details);
end $$;
select app.offer('public.dealwright_log_action(uuid,text,text,text,jsonb)', 'authenticated');

-- ---------------------------------------------------------------- everything at once

-- Hides all deals, contacts and activities. They are gone for good 30 days later.
create or replace function public.dealwright_reset(p_workspace_id uuid) returns timestamptz
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := now();
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_activities set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_contacts set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  update public.dealwright_deals set deleted_at = v_at where workspace_id = p_workspace_id and deleted_at is null;
  perform app.dealwright_note(p_workspace_id, 'reset', 'workspace', null, null, jsonb_build_object('at', v_at));
  perform set_config('app.is_quiet', '', true);
  return v_at;
end $$;
select app.offer('public.dealwright_reset(uuid)', 'authenticated');

-- The last reset that can still be taken back, or null.
create or replace function public.dealwright_last_reset(p_workspace_id uuid) returns timestamptz
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.dealwright_require(p_workspace_id, 'admin');
  return (select (l.details ->> 'at')::timestamptz from public.dealwright_audit_log l
    where l.workspace_id = p_workspace_id and l.action = 'reset' and l.created_at > now() - interval '30 days'
      and not exists (select from public.dealwright_audit_log u where u.workspace_id = p_workspace_id and u.action = 'brought back'
        and u.details ->> 'at' = l.details ->> 'at')
    order by l.created_at desc limit 1);
end $$;
select app.offer('public.dealwright_last_reset(uuid)', 'authenticated');

create or replace function public.dealwright_undo_reset(p_workspace_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_at constant timestamptz := public.dealwright_last_reset(p_workspace_id);
begin
  if v_at is null then raise exception 'There is nothing to bring back any more.' using errcode = 'PT404'; end if;
  perform set_config('app.is_quiet', 'on', true);
  update public.dealwright_deals set deleted_at = null where workspace_id = p_workspace_id and deleted_at = v_at and merged_into is null;
  update public.dealwright_contacts set deleted_at = null where workspace_id = p_workspace_id and deleted_at = v_at and merged_into is null;
  update public.dealwright_activities set deleted_at = null where workspace_id = p_workspace_id and deleted_at = v_at;
  perform app.dealwright_note(p_workspace_id, 'brought back', 'workspace', null, null, jsonb_build_object('at', to_jsonb(v_at)));
  perform set_config('app.is_quiet', '', true);
end $$;
select app.offer('public.dealwright_undo_reset(uuid)', 'authenticated');
