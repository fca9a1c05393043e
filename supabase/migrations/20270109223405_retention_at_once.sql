-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.juriva_signed_paper(jsonb);

drop function app.pactora_signed_paper(jsonb);

drop function app.scrivana_signed_paper(jsonb);

drop function app.sharewick_signed_paper(jsonb);

create or replace function app.asked_ids(p_records jsonb) returns uuid[] language sql immutable set search_path = '' as $$
  select array(select (r ->> 'id')::uuid from jsonb_array_elements(p_records) r)
$$;

create or replace function app.signed_paper(p_document public.inkseal_documents) returns text
language sql stable security definer set search_path = '' as $$
  select app.signed_papers(jsonb_build_array(jsonb_build_object('id', p_document.id, 'custom_fields', p_document.custom_fields)))
    ->> p_document.id::text where p_document.status = 'completed'
$$;

create or replace function app.signed_papers(p_agreements jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_object_agg(key, value), '{}') from (
    select distinct on (key) key, value
    from app.ask('signed_papers', jsonb_build_object('agreements', coalesce(p_agreements, '[]'))) with ordinality a (app, answer, n)
    cross join jsonb_each_text(a.answer) order by key, n) f
$$;

create or replace function app.retention_reach(p_policy public.inkseal_retention_policies, p_document_id uuid default null)
returns table (id uuid, title text, status text, ended_at timestamptz, held_by text)
language sql stable set search_path = '' as $$
  with reached as materialized (
    select d, e.ended_at
    from public.inkseal_documents d, lateral (select app.ended_at(d) as ended_at offset 0) e
    where d.workspace_id = p_policy.workspace_id and not p_policy.legal_hold
      and (p_document_id is null or d.id = p_document_id)
      and d.status in ('completed', 'voided', 'expired', 'declined')
      and (p_policy.document_types = '{}' or d.document_type = any (p_policy.document_types))
      and e.ended_at <= now() - interval '1 day' * p_policy.retention_days
      and not exists (select from public.inkseal_retention_events done where done.policy_id = p_policy.id
        and done.document_id = d.id and done.outcome in ('archived', 'deleted', 'anonymized'))
  ), signed as materialized (
    -- About all at once: each question goes to several apps.
    select app.signed_papers(jsonb_agg(jsonb_build_object('id', (d).id, 'custom_fields', (d).custom_fields))) as papers
    from reached where p_policy.action <> 'archive' and (d).status = 'completed')
  select (d).id, (d).title, (d).status, ended_at, case
    when app.is_held(d) then 'Under a legal hold' else 'The signed copy of ' || (papers ->> (d).id::text) end
  from reached, signed order by 4, 1
$$;

create or replace function app.juriva_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(agreement_id, 'a document in Juriva') from public.juriva_documents where agreement_id = any (app.asked_ids(p_about -> 'agreements'))
$$;

create or replace function app.pactora_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(agreement_id, 'a contract in Pactora') from public.pactora_contracts
  where agreement_id = any (app.asked_ids(p_about -> 'agreements')) and execution_date is not null
$$;

create or replace function app.scrivana_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(agreement_id, 'a document in Scrivana') from public.scrivana_documents
  where agreement_id = any (app.asked_ids(p_about -> 'agreements')) and record_id is null
$$;

create or replace function app.sharewick_signed_papers(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_object_agg(id, paper) filter (where paper is not null) from (
    select id, case
      when exists (select from public.sharewick_documents
        where id = app.as_id(origin ->> 'sharewick_document_id') and tags @> array['esign:inkseal:' || a.id]) then 'a document in Sharewick'
      when exists (select from public.sharewick_option_grants where id = app.as_id(origin ->> 'grant_id')) then 'a grant in Sharewick'
      when exists (select from public.sharewick_board_consents where id = app.as_id(origin ->> 'consent_id')) then 'a board consent in Sharewick' end as paper
    from (select e ->> 'id' as id, e #> '{custom_fields,sharewick}' as origin from jsonb_array_elements(p_about -> 'agreements') e) a
    where origin is not null) f
$$;
set check_function_bodies = on;
-- End of the functions.

update app.answers set question = 'signed_papers', function = function || 's' where question = 'signed_paper';
