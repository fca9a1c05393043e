-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.begin_ai_call(
  p_user_id uuid, p_workspace_id uuid, p_app text, p_model text, p_reserve numeric, p_is_streaming boolean default false
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_short jsonb;
  v_id uuid;
begin
  -- Calls of one person at the same moment go one after the other, in whichever workspace, or together
  -- they would pass the cap.
  perform pg_advisory_xact_lock(hashtextextended('ai budget ' || p_user_id, 0));
  select jsonb_build_object('cap', monthly_usd_cap, 'is_spent', total_cost_usd >= monthly_usd_cap,
    'free', greatest(monthly_usd_cap - total_cost_usd - reserved_cost_usd, 0))
  into v_short from app.ai_budgets(p_user_id, p_workspace_id)
  where hard_block and p_reserve > 0 and total_cost_usd + reserved_cost_usd + p_reserve > monthly_usd_cap
  order by monthly_usd_cap limit 1;
  if v_short is not null then return v_short; end if;
  insert into public.ai_calls (user_id, workspace_id, app_key, model, reserved_usd, is_streaming)
  values (p_user_id, p_workspace_id, p_app, p_model, p_reserve, p_is_streaming) returning id into v_id;
  -- Tells open pages that something is held back.
  insert into public.ai_usage_monthly (user_id, workspace_id)
  values (p_user_id, coalesce(p_workspace_id, '00000000-0000-0000-0000-000000000000'))
  on conflict (user_id, workspace_id, month) do update set updated_at = now();
  return jsonb_build_object('id', v_id);
end $$;

select app.offer('public.begin_ai_call(uuid,uuid,text,text,numeric,boolean)', 'service_role');

create or replace function public.start_enrichment(
  p_database_id uuid, p_property_id uuid, p_source_type text, p_request jsonb, p_row_ids uuid[]
) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_run_id constant uuid := gen_random_uuid();
  v_count integer;
begin
  perform app.require_table_editor(p_database_id);
  if cardinality(p_row_ids) > 5000 then
    raise exception 'At most 5,000 rows can be enriched at once.' using errcode = 'PT422';
  end if;
  insert into public.enrichment_jobs (database_id, row_id, property_id, source_type, request, run_id, created_by)
  -- With what stands in the cell now: what people write there meanwhile stays.
  select r.database_id, r.id, p.id, p_source_type,
    p_request || jsonb_build_object('before', coalesce(r.data -> p.id::text, 'null')), v_run_id, auth.uid()
  from public.database_rows r join public.database_properties p on p.database_id = r.database_id
  where r.database_id = p_database_id and p.id = p_property_id and r.id = any (p_row_ids)
    and not exists (select from public.enrichment_jobs j
      where j.row_id = r.id and j.property_id = p.id and j.status in ('pending', 'running'));
  get diagnostics v_count = row_count;
  return jsonb_build_object('run_id', v_run_id, 'count', v_count);
end $$;

select app.offer('public.start_enrichment(uuid,uuid,text,jsonb,uuid[])', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
