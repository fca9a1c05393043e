create or replace function app.forget_webhook() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  delete from public.webhook_deliveries where webhook_id = old.id;
  return null;
end $$;

-- Counts a call with a key, as public.use_api_key does for the other apps, and answers in the same way.
create or replace function public.use_gridmere_key(p_digest text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_key public.gridmere_api_keys;
begin
  update public.gridmere_api_keys set
    last_used_at = now(), minute = date_trunc('minute', now()),
    calls = case when minute = date_trunc('minute', now()) then calls + 1 else 1 end
  where key_hash = p_digest and coalesce(expires_at > now(), true) returning * into v_key;
  if v_key.id is null then return null; end if;
  return jsonb_build_object('id', v_key.id, 'workspace_id', v_key.workspace_id, 'scopes', v_key.scopes,
    'permissions', v_key.permissions, 'is_over', v_key.calls > v_key.calls_per_minute);
end $$;
select app.offer('public.use_gridmere_key(text)', 'service_role');

-- A page that becomes private takes its tables along: of their rows only its owner's own webhooks hear from then on.
create or replace function app.tell_rows(p_database_id uuid, p_event text, p_ids uuid[], p_values jsonb default null) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_workspace_id uuid;
  v_where jsonb;
  v_count constant integer := coalesce(cardinality(p_ids), 0);
  v_data jsonb;
begin
  select w.workspace_id, jsonb_strip_nulls(jsonb_build_object('database_id', p_database_id, 'created_by', p.private_to))
  into v_workspace_id, v_where
  from public.gridmere_webhooks w
  join public.databases d on d.id = w.database_id join public.pages p on p.id = d.page_id
  where w.database_id = p_database_id and w.enabled and p_event = any (w.events)
    and (p.private_to is null or p.private_to = w.created_by) limit 1;
  if v_workspace_id is null or v_count = 0 then return; end if;
  for v_from in 1 .. v_count by 5000 loop
    v_data := jsonb_build_object('table_id', p_database_id, 'row_count', v_count,
      'row_ids', to_jsonb(p_ids[v_from : v_from + 4999]));
    if v_count <= 100 then
      v_data := v_data || jsonb_build_object('rows', coalesce(p_values, public.read_records(p_database_id, p_ids)));
    end if;
    perform app.tell_webhooks('gridmere', v_workspace_id, p_event, v_data, v_where);
  end loop;
end $$;
