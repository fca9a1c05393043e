-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.ledgra_delete_expense(p_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare e public.ledgra_expenses;
begin
  select * into e from public.ledgra_expenses where id = p_id;
  perform app.require_finance(e.company_id, null);
  -- What a colleague handed in is decided about. Whoever can't reject it can't have it vanish with its receipt either.
  if e.submitted_by is distinct from auth.uid() then
    perform app.require_finance(e.company_id, case when e.submitted_by is null then 'purchases.edit' else 'expenses.approve' end);
  end if;
  e := app.expense_for_change(p_id);
  if e.status in ('approved', 'reimbursed') then
    raise exception '% expenses cannot be deleted — reject and create an adjustment instead', initcap(e.status) using errcode = 'PT409';
  elsif app.is_paid_out(p_id) then
    raise exception 'This expense was paid out, so it stays.' using errcode = 'PT409';
  end if;
  -- Its trip can be expensed again, and runs that were called off, or not yet agreed to, forget it.
  update public.ledgra_mileage_trips set expense_id = null, status = 'logged' where expense_id = p_id;
  perform app.drop_run_line(id) from public.ledgra_reimbursement_run_lines where expense_id = p_id;
  perform app.end_requests(p_id);
  delete from public.ledgra_expenses where id = p_id;
end $$;

select app.offer('public.ledgra_delete_expense(uuid)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
