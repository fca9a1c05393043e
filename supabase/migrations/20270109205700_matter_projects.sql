-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.juriva_take_project(p_matter_id uuid, p_project_id uuid) returns void
language sql security definer set search_path = '' as $$
  update public.juriva_matters set project_id = p_project_id
  where id = p_matter_id and project_id is null and workspace_id = any (app.my_agreement_workspaces())
    and not exists (select from public.juriva_matters where project_id = p_project_id)
$$;

create or replace function public.juriva_open_project(p_matter_id uuid) returns uuid language plpgsql set search_path = '' as $$
declare
  v_matter public.juriva_matters;
  v_company uuid;
  v_contact uuid;
begin
  select * into v_matter from public.juriva_matters where id = p_matter_id for update;
  select company_id, contact_id into v_company, v_contact from public.ledgra_projects where id = v_matter.project_id;
  if v_contact is not null then return v_matter.project_id; end if;
  v_company := coalesce(v_company, app.juriva_books(v_matter.workspace_id));
  if v_company is null then
    raise exception 'Set up the books of your company first.' using errcode = 'PT409', detail = 'company';
  end if;
  perform app.require_finance(v_company, 'sales.edit');
  if v_matter.client <> '' then
    select id into v_contact from public.ledgra_contacts
    where company_id = v_company and lower(name) = lower(left(v_matter.client, 120)) and contact_type <> 'vendor' order by created_at, id limit 1;
    if v_contact is null then
      insert into public.ledgra_contacts (company_id, name, contact_type, email)
      select v_company, left(v_matter.client, 120), 'customer',
        (select email from public.juriva_parties where matter_id = v_matter.id and role = 'client' order by position, created_at, id limit 1)
      returning id into v_contact;
    end if;
  end if;
  if v_matter.project_id is null then
    insert into public.ledgra_projects (company_id, name, contact_id)
    values (v_company, left(v_matter.matter_number || ' ' || v_matter.title, 200), v_contact) returning id into v_matter.project_id;
    perform app.juriva_take_project(p_matter_id, v_matter.project_id);
  else
    update public.ledgra_projects set contact_id = v_contact where id = v_matter.project_id and contact_id is null;
  end if;
  return v_matter.project_id;
end $$;

select app.offer('public.juriva_open_project(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

revoke insert (project_id), update (project_id) on public.juriva_matters from authenticated;
