-- Papers about somebody's work tell what they earn: offers, contracts, raises. What is marked `is_personal` is open to its
-- writer and sender, to those who sign or approve it, and to whoever sees pay, with its files, its history and all else that
-- hangs on it. Documents from a template of the category "People" are marked by themselves, and so are their agreements.
--
-- A table of such papers takes the rule over by a policy with the set of those that are closed to the caller.

create or replace function app.my_closed_documents() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.scrivana_documents d
  -- The text of a record is as open as the record.
  where d.is_personal and d.record_id is null and d.created_by is distinct from auth.uid()
    and d.workspace_id = any ((select app.my_workspaces())::uuid[]) and d.workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    and not exists (select from public.scrivana_approvals a where a.document_id = d.id and a.approver_id = auth.uid())
    and not exists (
      select from public.scrivana_recipients r where r.document_id = d.id and lower(r.email) = (select app.my_email()) and (select app.has_proven_address()))
    and not exists (select from public.inkseal_documents a where a.id = d.agreement_id and a.owner_id = auth.uid())
$$;

create or replace function app.my_closed_agreements() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(d.id), '{}') from public.inkseal_documents d
  where d.is_personal and d.owner_id is distinct from auth.uid() and d.created_by is distinct from auth.uid()
    and d.workspace_id = any ((select app.my_workspaces())::uuid[]) and d.workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    -- Few stand in for anybody, and whether they do here takes its time to find out.
    and not (d.workspace_id in (select workspace_id from public.inkseal_delegations where lower(delegate_email) = (select app.my_email()))
      and app.stands_in(coalesce(d.owner_id, d.created_by), d.id))
    and not exists (
      select from public.inkseal_signers s where s.document_id = d.id and lower(s.email) = (select app.my_email()) and (select app.has_proven_address()))
    and not exists (
      select from public.inkseal_workflow_runs r join public.inkseal_workflow_step_results s on s.run_id = r.id
      where r.document_id = d.id and s.approver_id = auth.uid())
$$;

-- Whether a personal agreement is open to somebody other than the caller.
create or replace function app.is_open_to(p_user_id uuid, p_agreement_id uuid) returns boolean
language plpgsql security definer set search_path = '' as $$
declare
  v_claims constant text := current_setting('request.jwt.claims', true);
  v_is_open boolean;
begin
  if not exists (select from public.inkseal_documents where id = p_agreement_id and is_personal) then return true; end if;
  perform set_config('request.jwt.claims', jsonb_build_object('sub', p_user_id, 'role', 'authenticated')::text, true);
  v_is_open := p_user_id is not null and exists (
    select from public.inkseal_documents where id = p_agreement_id and workspace_id = any (app.my_workspaces()) and id <> all (app.my_closed_agreements()));
  perform set_config('request.jwt.claims', coalesce(v_claims, ''), true);
  return v_is_open;
end $$;

-- The mailings of which such agreements are a part: where one could not be made, its row still says what it was about.
create or replace function app.my_closed_bulk_jobs() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(distinct bulk_job_id), '{}') from public.inkseal_documents
  where bulk_job_id is not null and id = any ((select app.my_closed_agreements())::uuid[])
$$;

create or replace function app.agreement_files(p_ids uuid[]) returns text[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(path), '{}') from (
    select split_part(split_part(file, '/inkseal-documents/', 2), '?', 1) from (
      select unnest(array[file_url, signed_file_url]) from public.inkseal_documents where id = any (p_ids)
      union all select file_url from public.inkseal_document_versions where document_id = any (p_ids)) f (file)
    union select path from public.inkseal_file_digests where document_id = any (p_ids)) files (path)
  where path <> ''
$$;

create or replace function app.my_closed_agreement_files() returns text[] language sql stable security definer set search_path = '' as $$
  select app.agreement_files(app.my_closed_agreements())
$$;

create or replace function app.my_hiring_files() returns text[] language sql stable security definer set search_path = '' as $$
  select app.agreement_files(array(select id from public.inkseal_documents where is_personal and workspace_id = any (app.my_hiring_workspaces())))
$$;

create or replace function app.mark_personal_document() returns trigger language plpgsql set search_path = '' as $$
begin
  new.is_personal := new.is_personal or new.category is not distinct from 'People';
  return new;
end $$;

-- An agreement is as personal as what it was made from.
create or replace function app.mark_personal_agreement() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.is_personal := new.is_personal
    or exists (select from public.inkseal_templates where id = new.template_id and workspace_id = new.workspace_id and category = 'People')
    or exists (
      select from public.scrivana_documents
      where id = app.as_id(new.custom_fields #>> '{scrivana,document_id}') and workspace_id = new.workspace_id and is_personal);
  return new;
end $$;

create or replace function app.mark_agreement_of(p_document public.scrivana_documents) returns void
language sql security definer set search_path = '' as $$
  update public.inkseal_documents set is_personal = true where id = p_document.agreement_id and not is_personal
$$;

-- Whoever marks a document that is out already means its agreement, too.
create or replace function app.follow_mark() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.mark_agreement_of(new);
  return null;
end $$;

-- Those in HR who look after pay write and send personal papers, also where they edit nothing else.
create or replace function app.may_send(p_workspace_id uuid, p_is_personal boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce(p_workspace_id = any (app.my_agreement_workspaces()) or p_is_personal and p_workspace_id = any (app.my_hiring_workspaces()), false)
$$;

create or replace function public.may_hire(p_workspace_id uuid) returns boolean language sql stable security definer set search_path = '' as $$
  select p_workspace_id = any (app.my_hiring_workspaces())
$$;
select app.offer('public.may_hire(uuid)', 'authenticated');
