-- By this a second import knows a contract that came from a list without numbers.
alter table public.pactora_contracts add column listed_as text check (length(listed_as) = 32);
create index on public.pactora_contracts (workspace_id, listed_as) where listed_as is not null;
grant insert (listed_as) on public.pactora_contracts to authenticated;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.daymark_introduce_booking(p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', b.title, 'company', (
    select string_agg(app.person_label(h), ', ' order by n) from unnest(b.host_ids) with ordinality u (h, n)))
  from app.working_link('daymark', p_token) link join public.bookings b on b.id = (link ->> 'id')::uuid
$$;

select app.offer('public.daymark_introduce_booking(text)', 'service_role');

create or replace function public.daymark_introduce(p_name text, p_slug text) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('title', concat(shown.title || ' with ', page ->> 'name'), 'company', shown.company)
  from public.find_booking_page(p_name, p_slug) page, lateral (
    select case when p_slug is not null then min(t.title) end as title,
      case when count(distinct t.workspace_id) = 1 then min(app.company_name(t.workspace_id)) end as company
    from public.meeting_types t join jsonb_array_elements(page -> 'types') e on t.id = (e ->> 'id')::uuid) shown
  where page is not null
$$;

select app.offer('public.daymark_introduce(text,text)', 'service_role');

create or replace function app.pactora_listed_as(p_row jsonb) returns text language sql immutable set search_path = '' as $$
  select md5(jsonb_build_array(p_row -> 'contract_number', p_row -> 'title', p_row -> 'counterparty', p_row -> 'effective_date',
    p_row -> 'expiration_date', p_row -> 'value', p_row -> 'currency')::text)
$$;

create or replace function public.pactora_import(p_workspace_id uuid, p_rows jsonb) returns jsonb
language plpgsql set search_path = '' as $$
declare
  v_new jsonb;
  v_known jsonb;
  v_currency constant text := app.dealwright_currency(p_workspace_id);
  -- Of what comes at once the last is on top, as of what comes one after the other.
  v_ids constant uuid[] := array(select gen_random_uuid() as id from jsonb_array_elements(p_rows) order by 1 desc);
begin
  if jsonb_array_length(p_rows) > 500 then
    raise exception 'These are too many at once: at most 500 can be sent.' using errcode = 'PT413', detail = 'too_many';
  end if;
  perform set_config('app.is_quiet', 'on', true);
  -- By its place in the file whether a row says what stands here. Of what it leaves open it says nothing.
  with asked as materialized (select n, r, app.pactora_listed_as(r) as listed_as from jsonb_array_elements(p_rows) with ordinality e (r, n)),
  found as (
    select n, r, c from asked join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.title = r ->> 'title'
    union all
    select n, r, c from asked join public.pactora_contracts c on c.workspace_id = p_workspace_id and c.contract_number = r ->> 'contract_number'
    union all
    select n, r, c from asked join public.pactora_contracts c using (listed_as) where c.workspace_id = p_workspace_id
  )
  select coalesce(jsonb_object_agg(n, agrees), '{}') into v_known from (
    select n, bool_or(not exists (
      select from jsonb_each(r) f where f.value not in ('null', 'false') and f.value is distinct from to_jsonb(c) -> f.key and f.key in (
        'title', 'counterparty', 'value', 'currency', 'effective_date', 'expiration_date', 'notice_period_days', 'renewal_notice_date', 'auto_renew'))) as agrees
    from found cross join lateral (
      select ((c).counterparty, (c).effective_date, (c).expiration_date, (c).value, (c).currency) is not distinct from
        (r ->> 'counterparty', (r ->> 'effective_date')::date, (r ->> 'expiration_date')::date, (r ->> 'value')::numeric, coalesce(r ->> 'currency', v_currency)) as is_same
    ) s
    -- A number is given once, but for annexes: with another title it is the same contract where all else is.
    where (c).listed_as = app.pactora_listed_as(r) or case when r ->> 'contract_number' <> '' then (c).contract_number = r ->> 'contract_number'
        and ((c).title = r ->> 'title' or is_same and (c).effective_date is not null)
      else is_same and (c).title = r ->> 'title' end
    group by n) k;
  select jsonb_agg(r || jsonb_build_object('workspace_id', p_workspace_id, 'id', v_ids[n], 'listed_as', app.pactora_listed_as(r), 'parties', case
      when r ->> 'counterparty' is null then '[]'
      else jsonb_build_array(jsonb_build_object('name', r ->> 'counterparty', 'company', r ->> 'counterparty', 'email', r ->> 'email')) end)
    -- Lists keep what is over as active. It would count as in force until the next morning.
    || case when r ->> 'status' = 'active' and r ->> 'auto_renew' is distinct from 'true'
      and (r ->> 'expiration_date')::date < app.workspace_day(p_workspace_id) then '{"status": "expired"}' else '{}' end::jsonb order by n) into v_new
  from jsonb_array_elements(p_rows) with ordinality e (r, n) where not v_known ? n::text;
  if v_new is not null then perform app.pactora_add_contracts(v_new); end if;
  perform set_config('app.is_quiet', '', true);
  return jsonb_build_object('added', coalesce(jsonb_array_length(v_new), 0), 'differing', (
    select coalesce(jsonb_agg(p_rows -> (key::int - 1) -> 'title' order by key::int), '[]') from jsonb_each(v_known) where value = 'false'));
end $$;

select app.offer('public.pactora_import(uuid,jsonb)', 'authenticated');

create or replace function app.pactora_add_contracts(p_contracts jsonb) returns void language plpgsql set search_path = '' as $$
begin
  insert into public.pactora_contracts (id, workspace_id, owner_id, title, description, contract_type, status, priority, department, tags, custom_fields,
    value, currency, effective_date, expiration_date, notice_period_days, renewal_notice_date, auto_renew, renewal_terms, jurisdiction, governing_law, contract_number, listed_as)
  select v.id, v.workspace_id, coalesce(v.owner_id, auth.uid()), v.title, v.description, coalesce(v.contract_type, 'custom'), coalesce(v.status, 'draft'),
    coalesce(v.priority, 'medium'), v.department, coalesce(v.tags, '{}'), coalesce(v.custom_fields, '{}'), v.value, coalesce(v.currency, app.dealwright_currency(v.workspace_id)),
    v.effective_date, v.expiration_date, v.notice_period_days, v.renewal_notice_date, coalesce(v.auto_renew, false), v.renewal_terms,
    v.jurisdiction, v.governing_law, v.contract_number, v.listed_as
  from jsonb_populate_recordset(null::public.pactora_contracts, p_contracts) v;
  insert into public.pactora_parties (contract_id, name, company, email, role, sequence)
  select (c ->> 'id')::uuid, trim(p ->> 'name'), nullif(trim(p ->> 'company'), ''), nullif(lower(trim(p ->> 'email')), ''), coalesce(p ->> 'role', 'counterparty'), n
  from jsonb_array_elements(p_contracts) c, jsonb_array_elements(app.list(c -> 'parties')) with ordinality e (p, n) where trim(p ->> 'name') <> '';
end $$;
set check_function_bodies = on;
-- End of the functions.
