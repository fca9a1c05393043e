-- Makes a key and gives it, this once.
create or replace function public.make_api_key(
  p_app text, p_workspace_id uuid, p_name text, p_scopes text[] default '{read}',
  p_calls_per_minute integer default 60, p_expires_at timestamptz default null
) returns text language plpgsql security definer set search_path = '' as $$
declare v_key text := p_app || '_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) or p_workspace_id = any (app.ask_where('held_back')) then
    raise exception 'Only an admin can make keys.' using errcode = '42501';
  end if;
  insert into public.api_keys (workspace_id, app, name, masked, digest, scopes, calls_per_minute, expires_at)
  values (p_workspace_id, p_app, trim(p_name), left(v_key, length(p_app) + 5) || '…' || right(v_key, 4),
    encode(sha256(v_key::bytea), 'hex'), p_scopes, p_calls_per_minute, p_expires_at);
  return v_key;
end $$;
select app.offer('public.make_api_key(text,uuid,text,text[],integer,timestamp with time zone)', 'authenticated');

-- Lets an app keep its keys in a table of its own, with key_hash, expires_at, minute, calls, last_used_at
-- and calls_per_minute (or rate_limit_per_min).
create or replace function app.open_keys(p_app text, p_table regclass) returns void language plpgsql set search_path = '' as $$
begin
  insert into app.key_tables (app, key_table) values (p_app, p_table::text);
  execute format('create or replace trigger end_orphaned before update of created_by on %s
    for each row when (new.created_by is null) execute function app.end_orphaned_key()', p_table);
end $$;

-- Counts a call with a key. Answers whose key it is, {"is_over": true} beyond its limit, or null when it
-- opens nothing. Calls are counted before they are answered, so that a burst can't slip through.
create or replace function public.use_api_key(p_app text, p_digest text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_own constant text := (select key_table from app.key_tables where app = p_app);
  v_key jsonb;
  v_over int;
  v record;
begin
  for v in
    select v_own as key_table, 'key_hash = $1 and coalesce((to_jsonb(k) ->> ''is_active'')::boolean, true)' as is_it where v_own is not null
    union all select 'public.api_keys', 'digest = $1 and app = $2'
  loop
    execute format('update %s k set last_used_at = now(), minute = date_trunc(''minute'', now()),
        calls = case when minute = date_trunc(''minute'', now()) then calls + 1 else 1 end
      where %s and coalesce(expires_at > now(), true) returning to_jsonb(k)', v.key_table, v.is_it) into v_key using p_digest, p_app;
    exit when v_key is not null;
  end loop;
  if v_key is null then return null; end if;
  v_over := (v_key ->> 'calls')::int - coalesce(v_key ->> 'calls_per_minute', v_key ->> 'rate_limit_per_min')::int;
  return jsonb_build_object('id', v_key -> 'id', 'workspace_id', v_key -> 'workspace_id', 'scopes', v_key -> 'scopes',
    'permissions', v_key -> 'permissions', 'is_over', v_over > 0, 'is_first_over', v_over = 1);
end $$;
select app.offer('public.use_api_key(text,text)', 'service_role');

create or replace function app.key_tables() returns regclass[] language sql stable set search_path = '' as $$
  select 'public.api_keys'::regclass || array(select key_table::regclass from app.key_tables)
$$;

-- Whoever made a key has seen it: it ends with their place among those who may make one, and the list shows that it
-- has. The keys of forms stand open in websites, and are nobody's secret.
create or replace function app.end_keys_of() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_table regclass;
begin
  foreach v_table in array app.key_tables() loop
    execute format('update %s k set expires_at = least(expires_at, now())
      where workspace_id = $1 and created_by = $2 and to_jsonb(k) -> ''permissions'' is distinct from ''["form"]''', v_table)
    using old.workspace_id, old.user_id;
  end loop;
  return null;
end $$;

-- With an account that is deleted, nobody answers for its keys.
create or replace function app.end_orphaned_key() returns trigger language plpgsql set search_path = '' as $$
begin
  if to_jsonb(new) -> 'permissions' is distinct from '["form"]' then new.expires_at := least(new.expires_at, now()); end if;
  return new;
end $$;
