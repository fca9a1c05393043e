-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.guard_pay_of_hr() returns trigger language plpgsql set search_path = '' as $$
declare
  v_before constant numeric := case tg_op when 'UPDATE' then old.salary end;
  v_is_renamed constant boolean := tg_op = 'UPDATE' and new.email is distinct from old.email;
begin
  if new.salary is distinct from v_before and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Your role doesn''t allow you to change what people earn.' using errcode = '42501';
  -- Nobody can write over what they can't read.
  elsif tg_op = 'UPDATE' and new.notes is distinct from old.notes and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Your role doesn''t allow you to change the notes on people.' using errcode = '42501';
  -- Accounts belong to addresses: under a colleague's, someone would pass for them.
  elsif v_is_renamed and app.is_on_payroll(new.id) and not new.workspace_id = any (app.my_pay_workspaces('payroll.edit')) then
    raise exception 'Payroll knows % by this address. Ask whoever looks after pay to change it.', new.first_name using errcode = '42501';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.
