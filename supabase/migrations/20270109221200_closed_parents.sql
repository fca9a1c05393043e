-- Any name with the id of an own workspace in it opened a private channel. Whoever gave a new workspace the id of somebody else's
-- board or page heard what people did there.
drop policy members_hear on realtime.messages;
drop policy members_speak on realtime.messages;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function app.topic_workspace();

create or replace function app.expense_for_change(p_id uuid) returns public.ledgra_expenses language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  if e.id is null then raise exception 'Expense not found' using errcode = 'PT404'; end if;
  perform app.lock_books(e.company_id);
  select * into e from public.ledgra_expenses where id = p_id for update;
  -- What somebody is still writing up is there for them alone.
  if e.id is null or e.submitted_at is null and e.status = 'pending' and e.submitted_by <> auth.uid() then
    raise exception 'Expense not found' using errcode = 'PT404';
  end if;
  return e;
end $$;

create or replace function public.ledgra_link_expense(p_expense_id uuid, p_project_id uuid default null) returns void
language plpgsql security definer set search_path = '' as $$
declare v_company uuid;
begin
  select company_id into v_company from public.ledgra_expenses where id = p_expense_id for update;
  perform app.require_finance(v_company, 'purchases.edit');
  perform app.expense_for_change(p_expense_id);
  if p_project_id is not null and not exists (select from public.ledgra_projects where id = p_project_id and company_id = v_company) then
    raise exception 'This project no longer exists.' using errcode = 'PT404';
  end if;
  update public.ledgra_expenses set project_id = p_project_id where id = p_expense_id;
end $$;

select app.offer('public.ledgra_link_expense(uuid,uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

-- What a notary did, and who filled in a form, tells as much of an agreement as the agreement: they are closed together.
create policy of_session on public.inkseal_notary_journal as restrictive to authenticated
  using (session_id is null or session_id in (select id from public.inkseal_notarization_sessions));
create policy of_document on public.patternly_public_link_submissions as restrictive to authenticated
  using (generated_document_id is null or generated_document_id in (select id from public.patternly_generated_documents));
