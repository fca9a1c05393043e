-- A backup holds what people wrote for the company as well: scenarios, agreements and their templates.
create or replace function app.backup_tables() returns text[] language sql immutable set search_path = '' as $$
  select array[
    'share_classes', 'shareholders', 'shareholder_identities', 'funding_rounds', 'safes', 'option_grants', 'warrants',
    'transactions', 'vesting_events', 'board_seats', 'board_consents', 'valuations', 'snapshots', 'scenarios',
    'studio_templates', 'studio_drafts'
  ]
$$;

create or replace function app.guard_executed() returns trigger language plpgsql set search_path = '' as $$
begin
  if not old.company_id = any (app.my_managed_companies()) then
    raise exception 'Only workspace admins can reopen, replace or delete an executed document.' using errcode = '42501';
  end if;
  return coalesce(new, old);
end $$;

create or replace function app.guard_document_file() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_path constant text := app.stored_path(new.file_url);
begin
  if tg_op = 'UPDATE' and new.file_url is not distinct from old.file_url then return new; end if;
  -- A document opens no file of another workspace, whoever names it. The backend names files that it has just stored.
  if auth.uid() is not null and not public.may_use_files(array[v_path]) and exists (
    select from public.sharewick_companies where id = new.company_id and workspace_id::text = split_part(v_path, '/', 1))
  then
    raise exception 'This file belongs to a company whose records are closed to you.' using errcode = '42501';
  end if;
  return new;
end $$;

-- Files of a company lie in a folder of its own and follow its levels; others of the equity product are for those
-- whom no company holds back. A file that a document names is never replaced or removed.
create or replace function app.may_use_equity_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  with files as (
    select path, split_part(path, '/', 1) as workspace, split_part(path, '/', 3) as folder from unnest(p_paths) path
  ), companies as (
    select id::text, workspace_id::text, id = any ((select app.my_companies('records', p_write))::uuid[]) as is_open
    from public.sharewick_companies where workspace_id::text in (select workspace from files)
  )
  select not exists (
    select from files f join companies c on c.workspace_id = f.workspace
    where not c.is_open and (f.folder = c.id or f.folder not in (select id from companies))
  ) and not (p_write and exists (
    select from files f join public.sharewick_documents d on d.company_id::text = f.folder
    where split_part(split_part(d.file_url, '?', 1), f.workspace || '/sharewick/', 2)
      = substr(f.path, length(f.workspace) + 12)
  ))
$$;
revoke all on function app.may_use_equity_files(text[],boolean) from public, anon, authenticated, service_role;

-- An agreement that was sent from here says for what.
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

-- Nobody signs any more for what was taken back. Called by triggers on what is sent to be signed, which name the key under which
-- its agreement knows it.
create or replace function app.sharewick_withdraw_agreements() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.inkseal_documents a set status = 'voided' from public.sharewick_companies c
  where c.id = old.company_id and a.workspace_id = c.workspace_id and a.status in ('sent', 'pending', 'in_progress')
    and a.custom_fields #>> array['sharewick', tg_argv[0]] = old.id::text;
  return null;
end $$;
