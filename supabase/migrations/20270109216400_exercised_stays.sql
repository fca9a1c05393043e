-- Options that became shares can't be exercised once more: only what takes the shares back gives them back.
create trigger keep_exercised before update of shares_exercised on public.sharewick_option_grants for each row
  when (current_user = 'authenticated' and new.shares_exercised < old.shares_exercised)
  execute function app.keep_source_of_shares('recipient_name');
