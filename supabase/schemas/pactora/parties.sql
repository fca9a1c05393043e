-- How far somebody is with signing. Of a contract that came in as signed elsewhere, nobody waits for them.
create or replace function app.pactora_signing(p_signing_status text, p_contract_status text) returns text language sql immutable set search_path = '' as $$
  select case when p_signing_status = 'pending' and p_contract_status in ('signed', 'active', 'renewed', 'expired', 'terminated', 'cancelled')
    then 'elsewhere' else p_signing_status end
$$;

-- Everybody named on the workspace's contracts, each once by name and company, whoever is on most of them first.
create or replace function public.pactora_counterparties(p_workspace_id uuid, p_search text default '', p_from int default 0)
returns table (name text, company text, email text, contracts int, entries int, roles text[], statuses text[], latest_contract text, latest_at timestamptz)
language sql stable set search_path = '' as $$
  with named as materialized (
    select p.*, lower(p.name) as name_key, lower(coalesce(p.company, '')) as company_key, c.title, c.status
    from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id
    where c.workspace_id = p_workspace_id
      and concat_ws(' ', p.name, p.company, p.email) ilike '%' || regexp_replace(trim(p_search), '([\\%_])', '\\\1', 'g') || '%'
  ),
  -- Of thousands, only those that are shown are put together.
  shown as (
    select name_key, company_key from named group by 1, 2
    order by count(*) desc, max(created_at) desc, 1, 2 offset greatest(p_from, 0) limit 100
  )
  select (array_agg(p.name order by p.created_at desc, p.id))[1], (array_agg(p.company order by p.created_at desc, p.id))[1],
    (array_agg(p.email order by p.created_at desc, p.id))[1], count(distinct p.contract_id)::int, count(*)::int,
    array(select r from unnest(array_agg(p.role order by p.created_at desc)) with ordinality u (r, n) group by r order by min(n)),
    array(select s from unnest(array_agg(app.pactora_signing(p.signing_status, p.status) order by p.created_at desc)) with ordinality u (s, n) group by s order by min(n)),
    (array_agg(p.title order by p.created_at desc, p.id))[1], max(p.created_at)
  from shown join named p using (name_key, company_key)
  group by name_key, company_key
  order by count(*) desc, max(p.created_at) desc, name_key, company_key
$$;
select app.offer('public.pactora_counterparties(uuid,text,int)', 'authenticated');

create or replace function public.pactora_party_figures(p_workspace_id uuid) returns jsonb language sql stable set search_path = '' as $$
  with named as materialized (
    select lower(p.name) as name, lower(coalesce(p.company, '')) as company, p.contract_id, p.signing_status, c.status
    from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id where c.workspace_id = p_workspace_id)
  -- Groups are counted much faster than distinct values.
  select jsonb_build_object(
    'totalParties', (select count(*) from (select from named group by name, company) n),
    'totalCompanies', (select count(*) from (select from named where company <> '' group by company) n),
    'totalSigned', count(*) filter (where signing_status = 'signed'),
    'totalPending', count(*) filter (where app.pactora_signing(signing_status, status) = 'pending'),
    'totalContracts', (select count(*) from (select from named group by contract_id) n))
  from named
$$;
select app.offer('public.pactora_party_figures(uuid)', 'authenticated');

-- The contracts on which one of them is named, the latest first.
create or replace function public.pactora_party_entries(p_workspace_id uuid, p_name text, p_company text)
returns table (id uuid, contract_id uuid, contract_title text, role text, signing_status text, created_at timestamptz)
language sql stable set search_path = '' as $$
  select p.id, c.id, c.title, p.role, app.pactora_signing(p.signing_status, c.status), p.created_at
  from public.pactora_parties p join public.pactora_contracts c on c.id = p.contract_id
  where c.workspace_id = p_workspace_id and lower(p.name) = lower(p_name) and lower(coalesce(p.company, '')) = lower(coalesce(p_company, ''))
  order by p.created_at desc, p.id limit 200
$$;
select app.offer('public.pactora_party_entries(uuid,text,text)', 'authenticated');
