-- Who sees a contract sees all that belongs to it, and nobody else does: those who may see agreements, and whoever is asked to
-- approve it. One about somebody's work tells what they earn, and is open to its writer and owner, to those who approve or sign
-- it and to whoever sees pay.

-- Contracts that are open to the caller because they have a part in them, where they don't see all others anyway.
create or replace function app.my_part_contracts() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(c.id), '{}') from public.pactora_contracts c
  where c.workspace_id = any ((select app.my_workspaces())::uuid[])
    and (c.is_personal or c.workspace_id <> all ((select app.my_agreement_workspaces())::uuid[])) and c.id in (
    select contract_id from public.pactora_approvals where approver_id = auth.uid()
    union select p.id from public.pactora_contracts p join public.inkseal_signers s on s.document_id = p.agreement_id
    where p.is_personal and lower(s.email) = (select app.my_email()) and (select app.has_proven_address()))
$$;

create or replace function app.my_closed_contracts() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.pactora_contracts
  where is_personal and workspace_id = any ((select app.my_workspaces())::uuid[])
    and created_by is distinct from auth.uid() and owner_id is distinct from auth.uid()
    and workspace_id <> all ((select app.my_pay_workspaces('payroll.view'))::uuid[])
    and id <> all ((select app.my_part_contracts())::uuid[])
$$;

-- Of these contracts those that are open to the caller, for functions that read past the row rules.
create or replace function app.open_contracts(p_ids uuid[], p_write boolean default false) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from public.pactora_contracts
  where id = any (p_ids) and id <> all ((select app.my_closed_contracts())::uuid[]) and (
    workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
    or is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[])
    or not p_write and id = any ((select app.my_part_contracts())::uuid[]))
$$;

-- Rows of one contract, found through "contract_id". The contracts are worked out once per statement.
create or replace function app.protect_on_contract(p_table regclass) returns void language plpgsql set search_path = '' as $$
declare
  v_read constant text := 'contract_id in (select id from public.pactora_contracts)';
  v_write constant text := 'contract_id in (select id from public.pactora_contracts
    where workspace_id = any ((select app.my_agreement_workspaces())::uuid[])
      or is_personal and workspace_id = any ((select app.my_hiring_workspaces())::uuid[]))';
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (%s)', p_table, v_read);
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
end $$;

-- A contract's files lie below "<workspace>/pactora/<contract>/". What is listed there stays as it is.
create or replace function app.pactora_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  with asked as (select app.as_id(split_part(path, '/', 1)) as workspace_id, app.as_id(split_part(path, '/', 3)) as contract_id, path from unnest(p_paths) path)
  select not exists (
      select from asked a left join public.pactora_contracts c
        on c.id = a.contract_id and c.workspace_id = a.workspace_id and c.id = any (app.open_contracts(array(select contract_id from asked), p_write))
      where c.id is null)
    and not (p_write and exists (
      select from asked a join public.pactora_attachments f on f.contract_id = a.contract_id
      where a.path = a.workspace_id || '/pactora/' || f.file_key))
$$;

-- Where the caller may change templates: editors, unless the workspace left that to its admins.
create or replace function app.my_template_workspaces() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from unnest(app.my_workspaces('editor')) id
  where id = any (app.my_workspaces('admin')) or app.pactora_setting(id, 'perm.restrictTemplateEditing') is distinct from 'true'
$$;

-- Files go with their contract, and with their line in its list. Of a deleted contract they are looked up before: afterwards
-- nothing says any more whose workspace it was.
create or replace function app.pactora_drop_files() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_paths jsonb;
begin
  if tg_table_name = 'pactora_contracts' then
    select jsonb_agg(old.workspace_id || '/pactora/' || file_key) into v_paths from public.pactora_attachments where contract_id = old.id;
  else
    select jsonb_agg(c.workspace_id || '/pactora/' || file_key) into v_paths from gone g join public.pactora_contracts c on c.id = g.contract_id;
  end if;
  if v_paths is not null then perform public.schedule_work('pactora-remove-files', jsonb_build_object('paths', v_paths)); end if;
  return old;
end $$;
