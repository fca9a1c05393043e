-- The AI services that were set up in the console, with their keys: for the backend alone.
create or replace function public.ai_services() returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'services', (select coalesce(jsonb_agg(settings || secrets || jsonb_build_object('id', id, 'kind', kind) order by position), '[]') from app.ai_services),
    'config', coalesce((select value from public.app_settings where key = 'ai_model_config'), '{}'))
$$;
select app.offer('public.ai_services()', 'service_role');

-- Keeps services and the choice of models together. A secret that isn't given stays, unless it would go to another address.
create or replace function public.save_ai_services(p_admin_id uuid, p_services jsonb, p_config jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v jsonb;
  v_old app.ai_services;
begin
  for v in select s || jsonb_build_object('position', n) from jsonb_array_elements(p_services) with ordinality e (s, n) loop
    select * into v_old from app.ai_services where id = v ->> 'id';
    if v_old.secrets <> '{}' and coalesce(v -> 'settings' ->> 'endpoint', '') <> coalesce(v_old.settings ->> 'endpoint', '')
      and exists (select from jsonb_object_keys(v_old.secrets) k where not v -> 'secrets' ? k)
    then
      raise exception 'Enter the key of % again: it would be sent to another address.', coalesce(v -> 'settings' ->> 'name', v ->> 'id')
        using errcode = 'PT422';
    end if;
    insert into app.ai_services as s (id, kind, position, settings, secrets)
    values (v ->> 'id', v ->> 'kind', (v ->> 'position')::int, v -> 'settings', jsonb_strip_nulls(v -> 'secrets'))
    on conflict (id) do update set kind = excluded.kind, position = excluded.position, settings = excluded.settings,
      secrets = jsonb_strip_nulls(s.secrets || (v -> 'secrets'));
  end loop;
  delete from app.ai_services where id not in (select s ->> 'id' from jsonb_array_elements(p_services) s);
  insert into public.app_settings (key, value, updated_by) values ('ai_model_config', p_config, p_admin_id)
  on conflict (key) do update set value = excluded.value, updated_at = now(), updated_by = excluded.updated_by;
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id)
  values (p_admin_id, 'setting_updated', 'setting', 'ai_model_config');
end $$;
select app.offer('public.save_ai_services(uuid,jsonb,jsonb)', 'service_role');

-- All that the charts of a period show, from one look at its calls.
create or replace function public.wardel_ai_usage(p_since timestamptz, p_zone text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v_step constant text := case when p_since > now() - interval '2 days' then 'hour' else 'day' end;
begin
  perform app.require_super_admin();
  return (
    with calls as materialized (
      select app_key, model, status, date_trunc(v_step, created_at at time zone p_zone) as slot,
        count(*) as calls, sum(input_tokens) as input_tokens, sum(output_tokens) as output_tokens, sum(cost_usd) as cost
      from public.ai_calls where created_at >= p_since group by 1, 2, 3, 4
    )
    select jsonb_build_object(
      'calls', coalesce(sum(calls), 0),
      'failed', coalesce(sum(calls) filter (where status = 'error'), 0),
      'inputTokens', coalesce(sum(input_tokens), 0),
      'outputTokens', coalesce(sum(output_tokens), 0),
      'cost', coalesce(sum(cost), 0),
      'people', (select count(distinct user_id) from public.ai_calls where created_at >= p_since),
      'waits', (select percentile_cont('{0.5,0.95}'::float[]) within group (order by latency_ms) from public.ai_calls where created_at >= p_since),
      'apps', (select coalesce(jsonb_agg(a), '[]') from (
        select app_key as name, sum(calls) as calls, sum(cost) as cost from calls group by 1 order by 2 desc) a),
      'models', (select coalesce(jsonb_agg(m), '[]') from (
        select model as name, sum(calls) as calls, sum(cost) as cost from calls group by 1 order by 2 desc) m),
      -- Hours and days without a call, too, or a chart would draw a line over them.
      'times', (select coalesce(jsonb_agg(t), '[]') from (
        select to_char(slot, case v_step when 'hour' then 'HH24:MI' else 'YYYY-MM-DD' end) as name, coalesce(sum(calls), 0) as calls,
          coalesce(sum(calls) filter (where status = 'error'), 0) as failed, coalesce(sum(cost), 0) as cost
        from generate_series(date_trunc(v_step, p_since at time zone p_zone), now() at time zone p_zone, ('1 ' || v_step)::interval) slot
        left join calls using (slot) group by slot order by slot) t)
    ) from calls
  );
end $$;
select app.offer('public.wardel_ai_usage(timestamp with time zone,text)', 'authenticated');

-- The calls themselves, the latest first, from the one before which the last page ended.
create or replace function public.wardel_ai_calls(
  p_since timestamptz, p_before timestamptz default null, p_before_id uuid default null, p_size int default 100
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return (select coalesce(jsonb_agg(to_jsonb(c)), '[]') from (
    select id, created_at, app_key, model, status, input_tokens, output_tokens, total_tokens, latency_ms, is_streaming,
      user_id, http_status, error_message, cost_usd
    from public.ai_calls
    where created_at >= p_since and (p_before is null or (created_at, id) < (p_before, p_before_id))
    order by created_at desc, id desc limit least(p_size, 5000)
  ) c);
end $$;
select app.offer('public.wardel_ai_calls(timestamp with time zone,timestamp with time zone,uuid,int)', 'authenticated');
