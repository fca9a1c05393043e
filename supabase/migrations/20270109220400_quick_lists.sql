-- What the caller may read of Examora's log, worked out once and not by the rules of every app for each line.
create view app.examora_log as
  select * from public.history
  where app = 'examora' and case
    when is_gone then record_table <> 'examora_settings' and workspace_id = any ((select app.my_workspaces('admin'))::uuid[])
    when record_table in ('examora_candidates', 'examora_invitations', 'examora_assessments') then
      workspace_id = any ((select app.my_exam_workspaces())::uuid[])
      and record_id <> all ((select app.my_own_candidates() || app.my_own_quizzes())::uuid[])
    else record_table in ('examora_team_members', 'examora_settings') and workspace_id = any ((select app.my_exam_workspaces('reviewer'))::uuid[]) end;
grant select on app.examora_log to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.examora_log(
  p_workspace_id uuid, p_event text default null, p_search text default null, p_before bigint default null, p_most int default 100,
  p_kinds text[] default null
) returns setof public.history language plpgsql stable set search_path = '' as $$
declare v_search constant text := '%' || regexp_replace(nullif(p_search, ''), '([\\%_])', '\\\1', 'g') || '%';
begin
  return query select * from app.examora_log
  where workspace_id = p_workspace_id and (p_event is null or event = p_event) and (p_kinds is null or record_table || ' ' || event = any (p_kinds))
    and (p_before is null or id < p_before) and (v_search is null or concat_ws(e'\n', record_title, actor_name) ilike v_search)
  order by id desc limit least(p_most, 1000);
end $$;

select app.offer('public.examora_log(uuid,text,text,bigint,integer,text[])', 'authenticated');

create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns int
language plpgsql set search_path = '' as $$
declare
  v_new jsonb;
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  select jsonb_agg(r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[n], 'parties', case
    when r ->> 'counterparty' is null then '[]'
    else jsonb_build_array(jsonb_build_object('name', r ->> 'counterparty', 'company', r ->> 'counterparty', 'email', r ->> 'email')) end) order by n) into v_new
  from jsonb_array_elements(p_rows) with ordinality e (r, n)
  where n not in (
    select n from jsonb_array_elements(p_rows) with ordinality e (r, n)
    join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
    where case when r ->> 'contract_number' <> '' then c.contract_number = r ->> 'contract_number'
      else (c.counterparty, c.effective_date, c.expiration_date, c.value, c.currency) is not distinct from
        (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', 'USD')) end);
  if v_new is not null then perform app.pactora_add_contracts(v_new); end if;
  perform set_config('app.is_quiet', '', true);
  return coalesce(jsonb_array_length(v_new), 0);
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

create or replace function app.pactora_add_contracts(p_contracts jsonb) returns void language plpgsql set search_path = '' as $$
begin
  insert into public.pactora_contracts (id, workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields,
    value, currency, effective_date, expiration_date, notice_period_days, renewal_notice_date, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number)
  select v.id, v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, app.dealwright_currency(v.workspace_id)),
    v.effective_date, v.expiration_date, v.notice_period_days, v.renewal_notice_date, coalesce(v.auto_renew, false), v.renewal_terms,
    v.jurisdiction, v.governing_law, v.contract_number
  from jsonb_populate_recordset(null::public.pactora_contracts, p_contracts) v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select (c ->> 'id')::uuid, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(p_contracts) c, jsonb_array_elements(app.list(c -> 'parties')) with ordinality e (p, n) where trim(p ->> 'name') <> '';
end $$;

create or replace function public.pactora_draw_up(
  p_contract jsonb, p_parties jsonb default '[]', p_template_id uuid default null, p_content jsonb default null
) returns public.pactora_contracts language plpgsql set search_path = '' as $$
declare
  v_id constant uuid := coalesce((p_contract ->> 'id')::uuid, gen_random_uuid());
  v public.pactora_contracts;
  v_content jsonb := p_content;
begin
  perform app.pactora_add_contracts(jsonb_build_array(p_contract || jsonb_build_object('id', v_id, 'parties', p_parties)));
  if p_template_id is not null then
    select content into v_content from public.scrivana_documents where record_table = 'pactora_templates' and record_id = p_template_id;
    perform app.pactora_count_use(p_template_id);
  end if;
  if v_content is not null then
    perform public.open_record_text('pactora_contracts', v_id, v_content), app.pactora_seat_parties(v_id);
  end if;
  select * into v from public.pactora_contracts where id = v_id;
  return v;
end $$;

select app.offer('public.pactora_draw_up(jsonb,jsonb,uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
